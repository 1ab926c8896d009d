import { deletionMessage, deletionTitle, filesDeletionTitle } from '@/model/deletion-texts';
import type { MessageRow } from '@/model/types/timeline';
import { appAlert } from '@/store/alert-store';
import { failureMessage } from '@/store/failure-message';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';

/**
 * Returns whether deleting affects everyone. Call notices and others' messages are hidden for this user only.
 */
const deletesForEveryone = (row: MessageRow) => row.isOwn && !row.systemNoticeType;

export function confirmDelete(view: ChatView, row: MessageRow) {
  closeMessageMenu(view);
  const { messageId } = row;
  if (!messageId) return;
  if (row.systemNoticeType) return confirmDeleteSelection(view, [row]);
  showDeleteConfirmation(view, 'Удалить сообщение?', undefined, async () => {
    showFailure(view, await useMessageStore.getState().deleteMessageAction(view.chatId, messageId));
  });
}

export function confirmDeleteSelection(view: ChatView, rows: MessageRow[]) {
  const { selectedImages = {}, detail } = view.store.getState();
  const getSelectedImages = ({ messageId }: MessageRow) => selectedImages[messageId ?? ''];
  const includesOwn = rows.some(deletesForEveryone);
  const includesOthers = rows.some((row) => !deletesForEveryone(row));
  const imageCount = rows.flatMap((row) => getSelectedImages(row) ?? []).length;
  const areOnlyImagesSelected = rows.every(getSelectedImages);
  const title = areOnlyImagesSelected
    ? filesDeletionTitle(imageCount, /* arePhotos */ true)
    : deletionTitle(rows.length);
  const message = deletionMessage({ includesOwn, includesOthers, isGroup: detail?.type === 'group' });
  showDeleteConfirmation(view, title, message, async () => {
    view.store.setState({ selectedIds: null });
    const wholeMessages: MessageRow[] = [];
    for (const row of rows) {
      const images = getSelectedImages(row);
      const isPartlyDeleted = images && (await deleteImages(view, row, images));
      if (!isPartlyDeleted) wholeMessages.push(row);
    }
    const messages = wholeMessages.flatMap((row) =>
      row.messageId ? { messageId: row.messageId, isOwn: deletesForEveryone(row) } : [],
    );
    if (messages.length > 0) {
      showFailure(view, await useMessageStore.getState().deleteMessagesAction(view.chatId, messages));
    }
  });
}

/** Removes images from the user's own message. Returns false if nothing would be left of it. */
async function deleteImages(view: ChatView, row: MessageRow, ids: readonly string[]): Promise<boolean> {
  const remaining = row.attachments.filter(({ attachmentId }) => !ids.includes(attachmentId));
  if (remaining.length === 0 && !row.renderText) return false;
  const { editMessage } = useMessageStore.getState();
  showFailure(view, await editMessage(view.context(), row.messageId!, row.renderText ?? '', remaining));
  return true;
}

function showDeleteConfirmation(
  view: ChatView,
  title: string,
  message: string | undefined,
  remove: () => Promise<void>,
) {
  appAlert(title, message, [
    { text: 'Отмена', style: 'cancel' },
    {
      text: 'Удалить',
      style: 'destructive',
      onPress: () => void remove().catch((error) => showDeleteError(view, error)),
    },
  ]);
}

const DELETE_ERROR = 'Не удалось удалить сообщение';

export const showDeleteError = (view: ChatView, error: unknown) =>
  showFailure(view, { ok: false, error: failureMessage(error, DELETE_ERROR) });

export function showFailure(view: ChatView, result: { ok: boolean; error?: string }) {
  if (!result.ok) view.store.setState({ errorLine: result.error ?? DELETE_ERROR });
}
