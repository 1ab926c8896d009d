import type { ComponentType } from 'react';
import { Text, View } from 'react-native';
import { AccountPage } from '@/features/auth/account-page';
import { ConversationMessageView } from '@/features/chat/conversation-message-view';
import { SecurityPage } from '@/features/privacy/security-page';
import { DevicesPage } from '@/features/settings/devices-page';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWidePaneStore, WidePageContext, type WidePageId } from '@/ui/wide-layout';

/** Settings pages that can stand beside the profile tab. */
const PAGES: Partial<Record<WidePageId, ComponentType>> = {
  account: AccountPage,
  security: SecurityPage,
  devices: DevicesPage,
};

/** The right side of a wide window: a settings page, the open chat, or an invitation to pick one. */
export function WideChatPane() {
  const styles = useStyles();
  const { page, chatId, targetMessageId, startInSearch } = useWidePaneStore();

  if (page) {
    const Page = PAGES[page] ?? DevicesPage;
    return (
      <WidePageContext.Provider value={true}>
        <Page key={page} />
      </WidePageContext.Provider>
    );
  }
  if (chatId) {
    return (
      <ConversationMessageView
        key={`${chatId}:${startInSearch}`}
        chatId={chatId}
        targetMessageId={targetMessageId ?? undefined}
        startInSearch={startInSearch}
        embedded
      />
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
