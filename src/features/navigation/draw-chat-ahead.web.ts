import { router } from 'expo-router';
import { Dimensions } from 'react-native';
import { useWidePaneStore } from '@/store/layout-store';
import { WIDE_LAYOUT_MIN_WIDTH } from '@/ui/wide-measures';

export const PRESS_MAX_MS = 1000;

export function drawChatAhead(conversationId: string): void {
  if (Dimensions.get('window').width >= WIDE_LAYOUT_MIN_WIDTH) drawInPane(conversationId);
  // The router draws the screen out of sight and takes it when it is opened.
  else {
    const route = { pathname: '/chats/[chatId]' as const, params: { chatId: conversationId } };
    router.prefetch(route, { inTransition: false });
  }
}

function drawInPane(conversationId: string) {
  useWidePaneStore.getState().press(conversationId);
  setTimeout(() => {
    const { pressedChatId, press } = useWidePaneStore.getState();
    if (pressedChatId === conversationId) press(null);
  }, PRESS_MAX_MS);
}
