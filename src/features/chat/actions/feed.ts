import { setMessageInFeed } from '@/api/feed-api';
import type { MessageRow } from '@/model/types/timeline';
import { useFeedFlagsStore } from '@/store/feed-flags-store';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';

export const isInFeed = ({ messageId }: MessageRow): boolean =>
  messageId !== null && messageId in useFeedFlagsStore.getState().inFeed;

export async function toggleInFeed(view: ChatView, row: MessageRow): Promise<void> {
  closeMessageMenu(view);
  const { messageId } = row;
  if (!messageId) return;
  const { setFlag } = useFeedFlagsStore.getState();
  const isAdded = !isInFeed(row);
  setFlag(messageId, isAdded);
  try {
    await setMessageInFeed(view.chatId, messageId, isAdded);
  } catch {
    setFlag(messageId, !isAdded);
    view.store.setState({
      errorLine: isAdded ? 'Не удалось добавить в ленту' : 'Не удалось убрать из ленты',
    });
  }
}
