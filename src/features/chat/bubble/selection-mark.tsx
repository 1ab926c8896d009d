import { Feather } from '@expo/vector-icons';
import { View } from 'react-native';
import type { MessageRow } from '@/messaging/types';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState } from '../contract';

/** The tick beside a message while messages are being picked. */
export function SelectionMark({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const selecting = useChatState((state) => state.selectedIds !== null);
  const selected = useChatState(({ selectedIds }) =>
    Boolean(row.messageId && selectedIds?.has(row.messageId)),
  );
  if (!selecting || !row.messageId) return null;
  return (
    <View
      style={[styles.mark, selected && styles.marked]}
      accessible
      accessibilityRole="checkbox"
      accessibilityState={{ checked: selected }}
      accessibilityLabel="Сообщение выбрано"
    >
      {selected ? <Feather name="check" size={14} color={colors.onAccent} /> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  mark: {
    alignSelf: 'center',
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    borderWidth: 1.5,
    borderColor: colors.textSecondary,
  },
  marked: { borderColor: colors.accent, backgroundColor: colors.accent },
}));
