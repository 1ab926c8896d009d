import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text } from 'react-native';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { forwardSelection } from '../actions/forward';
import { useSelectedRows } from '../actions/use-selected-rows';
import { useChatView } from '../chat-view';
import { Bar } from './bar';

/** Replaces the composer in selection mode. */
export function ForwardBar() {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const rows = useSelectedRows();
  const isEmpty = rows.length === 0;
  const color = isEmpty ? colors.textSecondary : colors.accent;
  return (
    <Bar>
      <Pressable
        {...hitArea(8)}
        accessibilityRole="button"
        disabled={isEmpty}
        style={pressFade(styles.button)}
        onPress={() => forwardSelection(view, rows)}
      >
        <Feather name="corner-up-right" size={20} color={color} />
        <Text style={[styles.label, { color }]}>Переслать</Text>
      </Pressable>
    </Bar>
  );
}

const useStyles = makeStyles(() => ({
  button: { flexDirection: 'row', alignItems: 'center', alignSelf: 'center', gap: 8, paddingVertical: 6 },
  label: { fontSize: 16, fontWeight: '600' },
}));
