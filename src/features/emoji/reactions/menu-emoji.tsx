import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useThemeStore } from '@/store/theme-store';
import { useFetchedValue } from '@/ui/fetched-later';
import { PictureOrText } from './picture-or-text';
import { reactionPictures, stillPictures } from './pictures';

interface ReactionMenuEmojiProps {
  emoji: string;
  size?: number;
  /** Applies when the emoji is rendered as text. */
  textStyle?: StyleProp<TextStyle>;
}

/** A reaction in a menu, animated if the user has enabled that. */
export function ReactionMenuEmoji({ emoji, size = 26, textStyle }: ReactionMenuEmojiProps) {
  const mayMove = useThemeStore((state) => state.animateReactionMenu);
  const moving = useFetchedValue(reactionPictures)?.REACTION_ANIMATED_EMOJI[emoji]?.menu;
  const still = useFetchedValue(stillPictures)?.[emoji];
  const moves = mayMove && moving !== undefined;
  return (
    <PictureOrText source={moves ? moving : still} moves={moves} playing={moves} label={emoji} size={size}>
      <Text style={textStyle}>{emoji}</Text>
    </PictureOrText>
  );
}
