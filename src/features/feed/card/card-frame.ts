import { makeStyles } from '@/ui/theme/make-styles';

const SIDE_MARGIN = 12;
/** Includes the border. */
const PADDING = 14;
const BORDER = 1;

/** Returns the width left for a card's content in a column of cards. */
export const getCardContentWidth = (columnWidth: number) => columnWidth - 2 * (SIDE_MARGIN + PADDING);

/** Frame of cards, and of their placeholders while loading. */
export const useCardFrame = makeStyles((colors) => ({
  card: {
    gap: 10,
    marginHorizontal: SIDE_MARGIN,
    marginVertical: 6,
    padding: PADDING - BORDER,
    borderWidth: BORDER,
    borderColor: colors.border,
    borderRadius: 18,
    backgroundColor: colors.surface,
  },
}));
