import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { useAppAlertStore } from '@/store/alert-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { confirmArchiveChat, confirmHideChat } from './chat-confirmations';

const router = vi.hoisted(() => ({ canGoBack: () => true, dismissTo: vi.fn() }));
vi.mock('expo-router', () => ({ router }));
beforeEach(() => router.dismissTo.mockClear());

/** Shows a chat both in the pane of a wide window and on a phone. */
function show(chatId: string) {
  useWidePaneStore.getState().select(chatId);
  useMessageStore.setState({ activeConversationId: chatId });
}

test.each([
  ['closes the chat', { chatInView: 'chat', chatInPane: null, closedScreens: 1 }],
  [
    'leaves a chat open that was opened meanwhile',
    { chatInView: 'other', chatInPane: 'other', closedScreens: 0 },
  ],
])('archiving %s', async (_, { chatInView, chatInPane, closedScreens }) => {
  let finishArchiving = () => {};
  const archiveConversation = () => new Promise<void>((resolve) => (finishArchiving = resolve));
  useConversationListStore.setState({ archiveConversation });
  for (const embedded of [true, false]) {
    show('chat');
    confirmArchiveChat({ chatId: 'chat', embedded } as ChatView);
    const { queue, shift } = useAppAlertStore.getState();
    queue[0]?.buttons.at(-1)?.onPress?.();
    shift();
    show(chatInView);
    finishArchiving();
    await new Promise((resolve) => setImmediate(resolve));
    if (embedded) expect(useWidePaneStore.getState().chatId).toBe(chatInPane);
    else expect(router.dismissTo).toHaveBeenCalledTimes(closedScreens);
  }
});

test("hiding the user's own channel asks to archive it", () => {
  const store = createStore(() => ({ detail: { isChannel: true, myRole: 'OWNER' } }));
  confirmHideChat({ chatId: 'chat', store } as unknown as ChatView);
  expect(useAppAlertStore.getState().queue).toMatchObject([{ title: 'Архивировать чат?' }]);
});
