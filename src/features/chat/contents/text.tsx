import { Text } from 'react-native';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { emojiOnlyText } from './emoji-only';
import { TextLines, textLinesHeight } from './text-lines';
import type { ContentProps, ContentView } from './view';

export const textView: ContentView = {
  Body: TextBody,
  height: textLinesHeight,
  isBare: (row) => emojiOnlyText(row) !== null,
};

function TextBody({ row, ownSide }: ContentProps) {
  const styles = useStyles();
  const emoji = emojiOnlyText(row);
  if (emoji === null) return <TextLines row={row} ownSide={ownSide} />;
  return <Text style={[styles.emoji, isMouseDevice() && styles.largeEmoji]}>{emoji}</Text>;
}

const useStyles = makeStyles(() => ({
  emoji: { flexShrink: 1, fontSize: 48, lineHeight: 58 },
  largeEmoji: { fontSize: 96, lineHeight: 112 },
}));
