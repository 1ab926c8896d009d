import { Text } from 'react-native';
import { useTheme } from '@/ui/theme/use-theme';

/** Font size relative to the size of the image: emoji are wider than their font size. */
const FONT_SCALE = 0.82;

/** Text fallback for emoji images. Emoji that a device draws without colours get the text colour. */
export function EmojiText({ text, size }: { text: string; size: number }) {
  const { text: color } = useTheme().colors;
  return <Text style={{ color, fontSize: FONT_SCALE * size, lineHeight: size }}>{text}</Text>;
}
