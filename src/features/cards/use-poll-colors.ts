import { useTheme } from '@/ui/theme/use-theme';

/** Of a poll in the user's own bubble, or in anybody else's. */
export function usePollColors(own: boolean) {
  const { colors } = useTheme();
  return own
    ? {
        text: colors.bubbleOwnText,
        secondary: colors.bubbleOwnMeta,
        accent: colors.bubbleOwnAccent,
        track: colors.bubbleOwnTrack,
        onAccent: colors.bubbleOwn,
      }
    : {
        text: colors.bubbleOtherText,
        secondary: colors.bubbleOtherMeta,
        accent: colors.accent,
        track: colors.fillSubtle,
        onAccent: colors.onAccent,
      };
}
