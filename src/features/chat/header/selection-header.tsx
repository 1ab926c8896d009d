import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { copySelection } from '../actions/copy';
import { confirmDeleteSelection } from '../actions/delete';
import { useSelectedRows } from '../actions/use-selected-rows';
import { useChatState, useChatView } from '../chat-view';

/** Replaces the chat header in selection mode. */
export function SelectionHeader() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { top } = useSafeAreaInsets();
  const view = useChatView();
  const rows = useSelectedRows();
  const selectedImages = useChatState((state) => state.selectedImages);
  // If only some images of a message are selected, each of them counts.
  const count = rows.reduce((sum, { messageId }) => sum + (selectedImages?.[messageId!]?.length ?? 1), 0);
  const isEmpty = rows.length === 0;
  return (
    <View style={[styles.header, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      <IconButton
        icon="x"
        size={24}
        hitSlop={8}
        label="Отменить выбор"
        onPress={() => view.store.setState({ selectedIds: null })}
      />
      <Text style={styles.title} accessibilityLiveRegion="polite">
        Выбрано {count}
      </Text>
      <IconButton
        icon="copy"
        size={21}
        hitSlop={8}
        disabled={isEmpty}
        label="Копировать"
        onPress={() => void copySelection(view, rows)}
      />
      <IconButton
        icon="trash-2"
        size={21}
        color={colors.danger}
        hitSlop={8}
        disabled={isEmpty}
        label="Удалить"
        onPress={() => confirmDeleteSelection(view, rows)}
      />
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
