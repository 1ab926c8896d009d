import { pluralWord } from '@/model/plural';
import type { MessageRow } from '@/model/types/timeline';
import { appAlert } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../contract';
import { closeMessageMenu } from './open-menu';

/** A notice of a call is hidden for this user only, like somebody else's message. */
const goesForAll = (row: MessageRow) => row.isOwn && !row.systemNoticeType;

export function confirmDelete(view: ChatView, row: MessageRow) {
  closeMessageMenu(view);
  const { messageId } = row;
  if (!messageId) return;
  if (row.systemNoticeType) return confirmDeleteSelection(view, [row]);
  ask('Удалить сообщение?', undefined, async () => {
    tellFailure(view, await useMessageStore.getState().deleteMessageAction(view.chatId, messageId));
  });
}

export function confirmDeleteSelection(view: ChatView, rows: MessageRow[]) {
  const own = rows.some(goesForAll);
  const others = rows.some((row) => !goesForAll(row));
  const count = rows.length;
  const title =
    count === 1
      ? 'Удалить сообщение?'
      : `Удалить ${count} ${pluralWord(count, 'сообщение', 'сообщения', 'сообщений')}?`;
  const message = !others
    ? undefined
    : own
      ? 'Ваши сообщения удалятся у всех, чужие — только у вас.'
      : 'Сообщения исчезнут только у вас — у собеседника они останутся.';
  ask(title, message, async () => {
    const messages = rows.flatMap((row) =>
      row.messageId ? { messageId: row.messageId, isOwn: goesForAll(row) } : [],
    );
    tellFailure(view, await useMessageStore.getState().deleteMessagesAction(view.chatId, messages));
    view.store.setState({ selectedIds: null });
  });
}

function ask(title: string, message: string | undefined, onConfirm: () => Promise<void>) {
  appAlert(title, message, [
    { text: 'Отмена', style: 'cancel' },
    { text: 'Удалить', style: 'destructive', onPress: () => void onConfirm() },
  ]);
}

export function tellFailure(view: ChatView, result: { ok: boolean; error?: string }) {
  if (!result.ok) view.store.setState({ errorLine: result.error ?? 'Не удалось удалить сообщение' });
}
