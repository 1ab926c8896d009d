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
  const isAnimationEnabled = useThemeStore((state) => state.animateReactionMenu);
  const animatedImage = useLazyValue(lazyReactionImages)?.REACTION_ANIMATED_EMOJI[emoji]?.menu;
  const staticImage = useLazyValue(lazyEmojiImages)?.[emoji];
  const isAnimated = isAnimationEnabled && animatedImage !== undefined;
  return (
    <EmojiImage
      source={isAnimated ? animatedImage : staticImage}
      isAnimated={isAnimated}
      playing={isAnimated}
      label={emoji}
      size={size}
    >
      <Text style={textStyle}>{emoji}</Text>
    </EmojiImage>
  );
}
