import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { copySelection } from '../actions/copy';
import { confirmDeleteSelection } from '../actions/delete';
import { useSelectedRows } from '../actions/use-selected-rows';
import { useChatState, useChatView } from '../contract';

/** In place of the chat's header while messages are being picked. */
export function SelectionHeader() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { top } = useSafeAreaInsets();
  const view = useChatView();
  const rows = useSelectedRows();
  const pickedPictures = useChatState((state) => state.pickedPictures);
  const count = rows.reduce((sum, { messageId }) => sum + (pickedPictures?.[messageId!]?.length ?? 1), 0);
  const none = rows.length === 0;
  return (
    <View style={[styles.header, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      <Pressable
        {...hitArea(8)}
        accessibilityRole="button"
        accessibilityLabel="Отменить выбор"
        onPress={() => view.store.setState({ selectedIds: null })}
      >
        <Feather name="x" size={24} color={colors.text} />
      </Pressable>
      <Text style={styles.title} accessibilityLiveRegion="polite">
        Выбрано {count}
      </Text>
      <Pressable
        {...hitArea(8)}
        disabled={none}
        accessibilityRole="button"
        accessibilityLabel="Копировать"
        onPress={() => void copySelection(view, rows)}
      >
        <Feather name="copy" size={21} color={none ? colors.textSecondary : colors.text} />
      </Pressable>
      <Pressable
        {...hitArea(8)}
        disabled={none}
        accessibilityRole="button"
        accessibilityLabel="Удалить"
        onPress={() => confirmDeleteSelection(view, rows)}
      >
        <Feather name="trash-2" size={21} color={none ? colors.textSecondary : colors.danger} />
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 20,
    paddingHorizontal: 16,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  title: { flex: 1, color: colors.text, fontSize: 17, fontWeight: '600' },
}));
