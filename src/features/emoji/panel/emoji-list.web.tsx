import { Fragment } from 'react';
import { ScrollView } from 'react-native';
import type { EmojiListProps } from './emoji-list-props';

/** A browser draws all lines sooner than it could work out which are in view. */
export function EmojiList({ entries, renderEntry, ...scroll }: EmojiListProps) {
  return (
    <ScrollView {...scroll}>
      {entries.map((entry) => (
        <Fragment key={entry.key}>{renderEntry(entry)}</Fragment>
      ))}
    </ScrollView>
  );
}
