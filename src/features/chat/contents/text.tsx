import { Text, View } from 'react-native';
import { emojiLineHeight } from '@/features/emoji/large/emoji-size';
import { EmojiText } from '@/features/emoji/large/emoji-text';
import { splitNotoEmojiOnlyText } from '@/features/emoji/noto-emoji';
import { lazyComponent } from '@/ui/lazy-component';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { stableKey } from '../rows/stable-key';
import { getEmojiOnlyText } from './emoji-only';
import { getTextLinesHeight, TextLines } from './text-lines';

/** For messages with emoji that have no image in the app: the device's font draws them. */
const FONT_EMOJI = { fontSize: 48, lineHeight: 56 };
const FONT_EMOJI_DESKTOP = { fontSize: 96, lineHeight: 112 };

// Lazy, because it lists hundreds of images. Offline, the fallback may stay for a long time.
const EmojiMessage = lazyComponent(
  async () => (await import('@/features/emoji/large/emoji-message')).AnimatedNotoEmojiMessage,
  ({ text }) => <EmojiText text={text} size={getEmojiHeight(text)} />,
);

export const textRenderer: MessageRenderer = {
  Body: TextBody,
  height(row, width) {
    const emoji = getEmojiOnlyText(row);
    return emoji === null ? getTextLinesHeight(row, width) : getEmojiHeight(emoji);
  },
  isBare: (row) => getEmojiOnlyText(row) !== null,
};

const getFontEmojiStyle = () => (isMouseDevice() ? FONT_EMOJI_DESKTOP : FONT_EMOJI);

function getEmojiHeight(text: string): number {
  const emojis = splitNotoEmojiOnlyText(text);
  return emojis ? emojiLineHeight(emojis, isMouseDevice()) : getFontEmojiStyle().lineHeight;
}

function TextBody({ row, ownSide }: ContentProps) {
  const styles = useStyles();
  const emoji = getEmojiOnlyText(row);
  if (emoji === null) return <TextLines row={row} ownSide={ownSide} />;
  if (!splitNotoEmojiOnlyText(emoji))
    return <Text style={[styles.textEmoji, getFontEmojiStyle()]}>{emoji}</Text>;
  return (
    <View style={[styles.emoji, { minHeight: getEmojiHeight(emoji) }]}>
      <EmojiMessage text={emoji} messageKey={stableKey(row)} desktop={isMouseDevice()} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  emoji: { flexShrink: 1 },
  textEmoji: { flexShrink: 1, color: colors.text }, // some hearts have no colour of their own
}));
