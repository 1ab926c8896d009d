import { useTheme } from '@/ui/theme/use-theme';

/** Returns the colours of a poll in the user's own message or in a received one. */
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
