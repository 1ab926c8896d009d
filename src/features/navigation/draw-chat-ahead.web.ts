import { router } from 'expo-router';
import { Dimensions } from 'react-native';
import { WIDE_LAYOUT_MIN_WIDTH } from '@/ui/wide-measures';

export const PRESS_MAX_MS = 1000;

/** The router draws the screen out of sight and takes it when it is opened. Wide windows show chats in their pane. */
export function drawChatAhead(conversationId: string): void {
  if (Dimensions.get('window').width >= WIDE_LAYOUT_MIN_WIDTH) return;
  router.prefetch(
    { pathname: '/chats/[chatId]', params: { chatId: conversationId } },
    { inTransition: false },
  );
}
