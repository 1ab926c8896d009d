import { makeStyles } from '@/ui/theme/make-styles';

const SIDE = 12;
const PADDING = 14;
const BORDER = 1;

/** Returns the width of a card's content. The column is as wide as the window, or given. */
export const contentWidthIn = (columnWidth: number) => columnWidth - 2 * (SIDE + PADDING);

/** Frame of a card, and of its placeholder while loading. */
export const useCardFrame = makeStyles((colors) => ({
  card: {
    gap: 10,
    marginHorizontal: SIDE,
    marginVertical: 6,
    padding: PADDING - BORDER,
    borderWidth: BORDER,
    borderColor: colors.border,
    borderRadius: 18,
    backgroundColor: colors.surface,
  },
}));
