import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import { Pressable, View } from 'react-native';
import { scheduledDraftKeyFor, useDraftStore } from '@/store/draft-store';
import { useScheduledMessageStore } from '@/store/scheduled-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatView } from '../chat-view';
import { getThreadForNewMessage } from '../threads/choose-topic';

/** Displayed in the composer while the chat has scheduled messages, or unfinished text for one. */
export function ScheduledButton() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const view = useChatView();
  const { chatId, store } = view;
  const hasScheduled = useScheduledMessageStore((state) => (state.countByConversation[chatId] ?? 0) > 0);
  const hasText = useDraftStore(({ draftsByConversation, editsForLater: { [chatId]: edit } }) => {
    const draftKey = scheduledDraftKeyFor(chatId, getThreadForNewMessage(view));
    const hasChangedEdit = edit?.text !== edit?.before;
    return hasChangedEdit || Boolean(draftsByConversation[draftKey]?.trim());
  });
  if (!hasScheduled && !hasText) return null;
  const open = () => {
    const discussions = store.getState().detail?.discussionsEnabled ? '1' : '0';
    const threadId = getThreadForNewMessage(view) ?? undefined;
    router.push({ pathname: '/chats/scheduled', params: { chatId, discussions, threadId } });
  };
  return (
    <Pressable
      style={styles.button}
      onPress={open}
      accessibilityRole="button"
      accessibilityLabel="Отложенные сообщения"
    >
      <Feather name="calendar" size={19} color={colors.textSecondary} />
      <View style={styles.dot} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  button: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center' },
  dot: {
    position: 'absolute',
    right: 7,
    bottom: 7,
    width: 8,
    height: 8,
    borderRadius: 4,
    backgroundColor: colors.danger,
  },
}));
