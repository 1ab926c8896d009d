import { FlatList } from 'react-native';
import type { EmojiListProps } from './emoji-list-props';

/** Renders only the rows near the visible ones. */
export function EmojiList({ entries, renderEntry, ...scroll }: EmojiListProps) {
  return (
    <FlatList
      {...scroll}
      data={entries}
      keyExtractor={({ key }) => key}
      renderItem={({ item }) => renderEntry(item)}
      nestedScrollEnabled
      initialNumToRender={9}
      maxToRenderPerBatch={6}
      updateCellsBatchingPeriod={40}
      windowSize={5}
    />
  );
}
