import { router } from 'expo-router';
import { useWidePaneStore } from '@/store/layout-store';
import { isWideLayout } from '@/ui/freeze-layout';

export function prerenderChat(conversationId: string, forMs: number): void {
  if (isWideLayout()) {
    prerenderInPane(conversationId, forMs);
    return;
  }
  // The router renders the screen off-screen and reuses it when it is opened.
  const route = { pathname: '/chats/[chatId]' as const, params: { chatId: conversationId } };
  router.prefetch(route, { inTransition: false });
}

function prerenderInPane(conversationId: string, forMs: number) {
  useWidePaneStore.getState().press(conversationId);
  setTimeout(() => {
    const { pressedChatId, press } = useWidePaneStore.getState();
    if (pressedChatId === conversationId) press(null);
  }, forMs);
}
