import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useThemeStore } from '@/store/theme-store';
import { useLazyValue } from '@/ui/lazy-component';
import { EmojiImage } from './emoji-image';
import { lazyEmojiImages, lazyReactionImages } from './lazy-images';

interface ReactionMenuEmojiProps {
  emoji: string;
  size?: number;
  /** Applies when the emoji is rendered as text. */
  textStyle?: StyleProp<TextStyle>;
}

/** A reaction in a menu, animated if the user has enabled that. */
export function ReactionMenuEmoji({ emoji, size = 26, textStyle }: ReactionMenuEmojiProps) {
  const mayMove = useThemeStore((state) => state.animateReactionMenu);
  const moving = useLazyValue(lazyReactionImages)?.REACTION_ANIMATED_EMOJI[emoji]?.menu;
  const still = useLazyValue(lazyEmojiImages)?.[emoji];
  const moves = mayMove && moving !== undefined;
  return (
    <EmojiImage source={moves ? moving : still} moves={moves} playing={moves} label={emoji} size={size}>
      <Text style={textStyle}>{emoji}</Text>
    </EmojiImage>
  );
}
