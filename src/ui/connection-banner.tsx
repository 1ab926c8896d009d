import { Text, View } from 'react-native';
import { useConnectionStore } from '@/store/connection-store';
import { makeStyles } from './theme/make-styles';

/** Displayed below a header while the device is offline. */
export function ConnectionBanner() {
  const styles = useStyles();
  const isOnline = useConnectionStore((state) => state.isOnline);
  if (isOnline) return null;
  return (
    <View style={styles.bar} role="status" accessibilityLiveRegion="polite">
      <Text style={styles.text}>Соединение…</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: {
    alignItems: 'center',
    paddingVertical: 6,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  text: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
