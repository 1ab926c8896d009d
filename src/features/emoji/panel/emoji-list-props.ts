import type { ReactElement } from 'react';
import type { ScrollViewProps } from 'react-native';
import type { EmojiEntry } from './emoji-entries';

export interface EmojiListProps extends ScrollViewProps {
  entries: EmojiEntry[];
  renderEntry(entry: EmojiEntry): ReactElement;
}
