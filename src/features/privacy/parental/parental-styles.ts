import { makeStyles } from '@/ui/theme/make-styles';

/** Styles specific to the parental control pages. */
export const useParentalStyles = makeStyles((colors) => ({
  hint: { marginTop: 8, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  /** A row without a control. */
  row: { justifyContent: 'center', minHeight: 60, paddingHorizontal: 16, paddingVertical: 10 },
  rowText: { color: colors.textSecondary, fontSize: 15, lineHeight: 20 },
  /** Value at the end of a row; leaves room for the title. */
  value: { maxWidth: '40%', color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'right' },
  badge: {
    minWidth: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 7,
    borderRadius: 11,
    backgroundColor: colors.accent,
  },
  badgeText: { color: colors.onAccent, fontSize: 13, fontWeight: '600' },
  disabled: { opacity: 0.5 },
  smallButton: {
    paddingHorizontal: 12,
    paddingVertical: 7,
    borderRadius: 14,
    backgroundColor: colors.fillSubtle,
  },
  smallButtonText: { color: colors.accent, fontSize: 14, lineHeight: 18, fontWeight: '600' },
  smallButtonDanger: { color: colors.danger },
}));
