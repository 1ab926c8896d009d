import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import { Pressable, Text } from 'react-native';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

/** Search result that opens the profile or channel with this public name. */
export function HandleRow({ handle, onOpened }: { handle: string; onOpened(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const open = () => {
    router.push({ pathname: '/profile/u/[username]', params: { username: handle } });
    onOpened();
  };
  const label = `Открыть @${handle}`;
  return (
    <Pressable
      style={pressFill(styles.row, colors.fillSubtle)}
      onPress={open}
      accessibilityRole="button"
      accessibilityLabel={label}
    >
      <Feather name="at-sign" size={20} color={colors.accent} />
      <Text style={styles.text} numberOfLines={1}>
        {label}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 14, minHeight: 52, paddingHorizontal: 16 },
  text: { flex: 1, color: colors.accent, fontSize: 15, lineHeight: 20, fontWeight: '600' },
}));
