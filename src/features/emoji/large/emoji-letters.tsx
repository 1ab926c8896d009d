import { Text } from 'react-native';
import { useTheme } from '@/ui/theme/use-theme';

/** In place of pictures. Where a device draws them without a colour of their own, they have that of the text. */
export function EmojiLetters({ text, size }: { text: string; size: number }) {
  const { text: color } = useTheme().colors;
  return <Text style={{ color, fontSize: 0.82 * size, lineHeight: size }}>{text}</Text>;
}
