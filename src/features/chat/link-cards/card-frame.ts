import { makeStyles } from '@/ui/theme/make-styles';

/** Cards that only scroll by ask for nothing. */
export const ASK_AFTER_MS = 250;

/** The frame of all cards that stand for a link; `own`: in the colours of the user's own messages. */
export function useCardFrame(own: boolean) {
  const styles = useStyles();
  return [styles.card, own ? styles.own : styles.other];
}

const useStyles = makeStyles((colors) => ({
  card: { marginTop: 6, borderLeftWidth: 3, borderRadius: 8, overflow: 'hidden' },
  own: { borderLeftColor: colors.bubbleOwnQuoteBar, backgroundColor: colors.bubbleOwnFill },
  other: { borderLeftColor: colors.accent, backgroundColor: colors.bubbleOtherQuoteFill },
}));
