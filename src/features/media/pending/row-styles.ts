import { StyleSheet } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** Shared by the rows of audio and other files. */
export const rowStyles = StyleSheet.create({
  // As high as the card that replaces it after sending.
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, marginBottom: 4 },
  // Raises the message time, which is displayed beside the last row.
  last: { marginBottom: -17 },
  besideTrash: { paddingRight: 26 },
  texts: { flex: 1, gap: 3 },
});

export const useRowTextStyles = makeStyles((colors) => ({
  name: { color: colors.bubbleOwnText, fontSize: 14, fontWeight: '600' },
  subtitle: { color: colors.bubbleOwnMeta, fontSize: 12 },
}));
