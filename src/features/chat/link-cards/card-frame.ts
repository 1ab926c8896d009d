import { makeStyles } from '@/ui/theme/make-styles';

/** Delays requests, so that cards that only scroll past make none. */
export const REQUEST_DELAY_MS = 250;

/** Returns the frame shared by all link cards. `own`: in the colours of the user's own messages. */
export function useCardFrame(own: boolean) {
  const styles = useStyles();
  return [styles.card, own ? styles.own : styles.other];
}

const useStyles = makeStyles((colors) => ({
  card: { marginTop: 6, borderLeftWidth: 3, borderRadius: 8, overflow: 'hidden' },
  own: { borderLeftColor: colors.bubbleOwnQuoteBar, backgroundColor: colors.bubbleOwnFill },
  other: { borderLeftColor: colors.accent, backgroundColor: colors.bubbleOtherQuoteFill },
}));
