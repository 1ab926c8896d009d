import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { ChatView } from '../chat-view';

/** Opens the chat with the author of a group message. */
export async function openSenderChat(view: ChatView, senderId: string): Promise<void> {
  view.store.setState({ errorLine: null });
  try {
    await openOrDraftDirectChat(senderId, view.store.getState().detail?.spaceId);
  } catch {
    view.store.setState({ errorLine: 'Не удалось открыть чат' });
  }
}
