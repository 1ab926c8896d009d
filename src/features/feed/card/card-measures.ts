import { makeStyles } from '@/ui/theme/make-styles';

const SIDE = 12;
const PADDING = 14;
const BORDER = 1;

/** Of what stands in a card; the column around it is as wide as the window, or given. */
export const contentWidthIn = (columnWidth: number) => columnWidth - 2 * (SIDE + PADDING);

/** The frame of a card, and of its outline while nothing is known. */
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
