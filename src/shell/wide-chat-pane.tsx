import { usePathname } from 'expo-router';
import { Activity } from 'react';
import { Text, View } from 'react-native';
import { ErrorBoundary } from '@/ui/error-boundary';
import { lazyComponent } from '@/ui/lazy-component';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWidePaneStore } from '@/ui/wide-layout';
import { usePreloadScreen } from './use-preload-screen';

const Chat = lazyComponent(() =>
  import('@/features/chat/view/conversation-message-view').then((file) => file.ConversationMessageView),
);
const JoinPreview = lazyComponent(() =>
  import('@/features/groups/joining/join-group-view').then((file) => file.JoinGroupView),
);
const SettingsPage = lazyComponent(() =>
  import('./wide-settings-page').then((file) => file.WideSettingsPage),
);

/** Right pane of a wide window. A chat is rendered out of sight when touched, and shown on release. */
export function WideChatPane() {
  const { chatId, pressedChatId } = useWidePaneStore();
  const isBesideProfile = usePathname() === '/profile';
  usePreloadScreen(isBesideProfile ? SettingsPage.fetch : Chat.fetch);
  const preloadedChatId = pressedChatId === chatId ? null : pressedChatId;
  return (
    <>
      {chatId ? null : <NoChat />}
      {[chatId, preloadedChatId].map((id) =>
        id ? <PaneChat key={id} chatId={id} isPreloading={id !== chatId} /> : null,
      )}
    </>
  );
}

function PaneChat({ chatId, isPreloading }: { chatId: string; isPreloading: boolean }) {
  const { targetMessageId, selectionCount, startInSearch, clear } = useWidePaneStore();
  // Selecting a preloaded chat raises `selectionCount`, so that its `jumpAt` stays the same.
  const chatProps = isPreloading
    ? { jumpAt: String(selectionCount + 1), startInSearch: false }
    : { jumpAt: String(selectionCount), startInSearch, targetMessageId: targetMessageId ?? undefined };
  return (
    <ErrorBoundary
      key={chatProps.startInSearch ? selectionCount : null}
      text="Не удалось показать чат"
      onLeave={clear}
    >
      <Activity mode={isPreloading ? 'hidden' : 'visible'}>
        <Chat chatId={chatId} {...chatProps} embedded />
      </Activity>
    </ErrorBoundary>
  );
}

/** Shows a settings page, a group that the user can join, or a prompt to select a chat. */
function NoChat() {
  const styles = useStyles();
  const { page, joinPreview, clear } = useWidePaneStore();
  if (page) {
    return (
      <ErrorBoundary key={page} text="Не удалось показать этот раздел" onLeave={clear}>
        <SettingsPage page={page} />
      </ErrorBoundary>
    );
  }
  if (joinPreview) {
    return (
      <ErrorBoundary key={joinPreview.chatId} text="Не удалось показать группу" onLeave={clear}>
        <JoinPreview preview={joinPreview} embedded />
      </ErrorBoundary>
    );
  }
  return (
    <View style={styles.empty}>
      <Text style={styles.emptyText}>Выберите чат, чтобы начать переписку</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  empty: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.chatBackground },
  emptyText: { color: colors.textSecondary, fontSize: 15 },
}));
