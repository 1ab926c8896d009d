import { Text } from 'react-native';
import { useTheme } from '@/ui/theme/use-theme';

/** Text fallback for emoji images. Emoji that a device draws without colours get the text colour. */
export function EmojiText({ text, size }: { text: string; size: number }) {
  const { text: color } = useTheme().colors;
  return <Text style={{ color, fontSize: 0.82 * size, lineHeight: size }}>{text}</Text>;
}
