import { stripMarkup } from '@/model/markup';
import { setClipboard } from '@/platform/clipboard';
import { appAlert } from '@/store/alert-store';
import { newestDraftIn, useDraftStore } from '@/store/draft-store';
import { discardAllPending, useMessageStore } from '@/store/message-store';
import { toast } from '@/store/toast';
import type { ChatView } from '../chat-view';
import { plainTextOf } from '../rows/row-text';
import { getParentPost } from './leave-chat';

/** Offers to copy the user's unsent text when a chat closes permanently. */
export function offerUnsentText({ chatId, store }: ChatView) {
  const rows = useMessageStore.getState().byConversation[chatId]?.rows ?? [];
  const unsent = rows.filter((row) => row.isOwn && row.messageId === null).reverse();
  const editedText = store.getState().editTarget?.initialText;
  const drafts = [editedText, newestDraftIn(useDraftStore.getState(), chatId)].map((text) =>
    stripMarkup(text ?? ''),
  );
  const text = [...unsent.map(plainTextOf), ...drafts].filter((part) => part.trim()).join('\n');
  useDraftStore.getState().clearDraft(chatId);
  discardAllPending(chatId).catch(() => {}); // the server rejects what remains
  const title = getParentPost(store.getState()) ? 'Комментарий не отправлен' : 'Сообщение не отправлено';
  if (text) showUnsentText(title, text);
}

function showUnsentText(title: string, text: string) {
  const copy = async () => {
    try {
      await setClipboard(text);
      toast('Скопировано');
    } catch {
      toast('Не удалось скопировать');
      showUnsentText(title, text);
    }
  };
  appAlert(title, text, [
    { text: 'Закрыть', style: 'cancel' },
    { text: 'Копировать', onPress: () => void copy() },
  ]);
}
