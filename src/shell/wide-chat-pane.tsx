import { usePathname } from 'expo-router';
import { Text, View } from 'react-native';
import { FailsAlone } from '@/ui/fails-alone';
import { fetchedLater } from '@/ui/fetched-later';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWidePaneStore } from '@/ui/wide-layout';
import { useFetchedAhead } from './use-fetched-ahead';

const Chat = fetchedLater(() =>
  import('@/features/chat/conversation-message-view').then((file) => file.ConversationMessageView),
);
const JoinPreview = fetchedLater(() =>
  import('@/features/groups/join-group-view').then((file) => file.JoinGroupView),
);
const SettingsPage = fetchedLater(() => import('./wide-settings-page').then((file) => file.WideSettingsPage));

/** The right side of a wide window: a settings page, the open chat, or an invitation to pick one. */
export function WideChatPane() {
  const styles = useStyles();
  const { page, chatId, targetMessageId, choices, startInSearch, joinPreview, clear } = useWidePaneStore();
  const besideProfile = usePathname() === '/profile';
  useFetchedAhead(besideProfile ? SettingsPage.fetch : Chat.fetch);

  if (page) {
    return (
      <FailsAlone key={page} text="Не удалось показать этот раздел" onLeave={clear}>
        <SettingsPage page={page} />
      </FailsAlone>
    );
  }
  if (joinPreview) {
    return (
      <FailsAlone key={joinPreview.chatId} text="Не удалось показать группу" onLeave={clear}>
        <JoinPreview preview={joinPreview} embedded />
      </FailsAlone>
    );
  }
  if (chatId) {
    return (
      <FailsAlone key={`${chatId}:${startInSearch}`} text="Не удалось показать чат" onLeave={clear}>
        <Chat
          chatId={chatId}
          targetMessageId={targetMessageId ?? undefined}
          jumpAt={String(choices)}
          startInSearch={startInSearch}
          embedded
        />
      </FailsAlone>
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
