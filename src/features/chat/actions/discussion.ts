import { openChatScreen } from '@/features/navigation/open-chat';
import type { MessageRow } from '@/model/types/timeline';
import { confirmAction } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';

/** Messages whose discussion is being created, so that a double tap creates only one. */
const startingIds = new Set<string>();

export async function openDiscussion(view: ChatView, row: MessageRow): Promise<void> {
  closeMessageMenu(view);
  view.store.setState({ errorLine: null });
  const { messageId } = row;
  if (row.discussionConversationId) return openChatScreen(row.discussionConversationId);
  if (!messageId || startingIds.has(messageId)) return;
  startingIds.add(messageId);
  try {
    const { openMessageDiscussion } = useMessageStore.getState();
    await openChatScreen(() => openMessageDiscussion(view.chatId, messageId));
  } catch {
    view.store.setState({ errorLine: 'Не удалось открыть комментарии' });
  } finally {
    startingIds.delete(messageId);
  }
}

/** Deletes the discussion with everyone's comments. Below a channel post, anyone can start a new one. */
export function closeDiscussion(view: ChatView, { messageId }: MessageRow) {
  closeMessageMenu(view);
  if (!messageId) return;
  const { detail } = view.store.getState();
  const warning = 'Все комментарии удалятся у всех безвозвратно.';
  const hint = 'Чтобы не начались новые, сначала выключите комментарии в настройках канала.';
  const consequence = detail?.isChannel && detail.discussionsEnabled ? `${warning} ${hint}` : warning;
  confirmAction('Закрыть комментарии?', consequence, 'Закрыть', async () => {
    try {
      await useMessageStore.getState().disableMessageDiscussion(view.chatId, messageId);
    } catch {
      view.store.setState({ errorLine: 'Не удалось отключить комментарии' });
    }
  });
}

export function markCommentsRead(view: ChatView, row: MessageRow) {
  closeMessageMenu(view);
  if (row.messageId)
    useMessageStore
      .getState()
      .markDiscussionRead(view.chatId, row.messageId)
      .catch(() => {});
}
