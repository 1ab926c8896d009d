import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { ChatView } from '../contract';

/** From a message of a group to the chat with who wrote it. */
export async function openSenderChat(view: ChatView, senderId: string): Promise<void> {
  view.store.setState({ errorLine: null });
  try {
    await openOrDraftDirectChat(senderId, view.store.getState().detail?.spaceId);
  } catch {
    view.store.setState({ errorLine: 'Не удалось открыть чат' });
  }
}
