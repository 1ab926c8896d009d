import { Fragment } from 'react';
import { ScrollView } from 'react-native';
import type { EmojiListProps } from './emoji-list-props';

/** Renders all rows, which is faster in a browser than working out which are visible. */
export function EmojiList({ entries, renderEntry, ...scroll }: EmojiListProps) {
  return (
    <ScrollView {...scroll}>
      {entries.map((entry) => (
        <Fragment key={entry.key}>{renderEntry(entry)}</Fragment>
      ))}
    </ScrollView>
  );
}
