import { deletionMessage, deletionTitle, filesDeletionTitle } from '@/model/deletion-texts';
import type { MessageRow } from '@/model/types/timeline';
import { appAlert } from '@/store/alert-store';
import { failureMessage } from '@/store/failure-message';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';

/** Whether deleting affects everyone. Call notices and others' messages are hidden for this user only. */
const goesForAll = (row: MessageRow) => row.isOwn && !row.systemNoticeType;

export function confirmDelete(view: ChatView, row: MessageRow) {
  closeMessageMenu(view);
  const { messageId } = row;
  if (!messageId) return;
  if (row.systemNoticeType) return confirmDeleteSelection(view, [row]);
  ask(view, 'Удалить сообщение?', undefined, async () => {
    showFailure(view, await useMessageStore.getState().deleteMessageAction(view.chatId, messageId));
  });
}

export function confirmDeleteSelection(view: ChatView, rows: MessageRow[]) {
  const { selectedImages = {}, detail } = view.store.getState();
  const picturesOf = ({ messageId }: MessageRow) => selectedImages[messageId ?? ''];
  const own = rows.some(goesForAll);
  const others = rows.some((row) => !goesForAll(row));
  const title = rows.every(picturesOf)
    ? filesDeletionTitle(
        rows.reduce((sum, row) => sum + picturesOf(row)!.length, 0),
        true,
      )
    : deletionTitle(rows.length);
  const message = deletionMessage({ own, others, inGroup: detail?.type === 'group' });
  ask(view, title, message, async () => {
    view.store.setState({ selectedIds: null });
    const whole: MessageRow[] = [];
    for (const row of rows) {
      const pictures = picturesOf(row);
      const isLeft = pictures && (await deletePictures(view, row, pictures));
      if (!isLeft) whole.push(row);
    }
    const messages = whole.flatMap((row) =>
      row.messageId ? { messageId: row.messageId, isOwn: goesForAll(row) } : [],
    );
    if (messages.length > 0) {
      showFailure(view, await useMessageStore.getState().deleteMessagesAction(view.chatId, messages));
    }
  });
}

/** Removes images from the user's own message. Returns false if nothing would be left of it. */
async function deletePictures(view: ChatView, row: MessageRow, ids: readonly string[]): Promise<boolean> {
  const rest = row.attachments.filter(({ attachmentId }) => !ids.includes(attachmentId));
  if (rest.length === 0 && !row.renderText) return false;
  const { editMessage } = useMessageStore.getState();
  showFailure(view, await editMessage(view.context(), row.messageId!, row.renderText ?? '', rest));
  return true;
}

function ask(view: ChatView, title: string, message: string | undefined, remove: () => Promise<void>) {
  appAlert(title, message, [
    { text: 'Отмена', style: 'cancel' },
    { text: 'Удалить', style: 'destructive', onPress: () => void remove().catch(handleDeleteError(view)) },
  ]);
}

const NOT_DELETED = 'Не удалось удалить сообщение';

export const handleDeleteError = (view: ChatView) => (error: unknown) =>
  showFailure(view, { ok: false, error: failureMessage(error, NOT_DELETED) });

export function showFailure(view: ChatView, result: { ok: boolean; error?: string }) {
  if (!result.ok) view.store.setState({ errorLine: result.error ?? NOT_DELETED });
}
