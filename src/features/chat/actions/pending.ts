import { restageAttachment } from '@/features/media/picking/staged-files';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { type QuoteRange, splitQuoteRange } from '@/model/quote-range';
import { pendingIdOfRow } from '@/model/row-keys';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { moveUploadsToComposer } from '@/store/message-store/sending/attachments';
import type { ChatView } from '../chat-view';
import { focusComposer } from '../focus-composer';
import { returnToComposer } from '../sends/send-message';
import { showDeleteError, showFailure } from './delete';
import { closeMessageMenu } from './open-menu';
import { beginEdit, createReplyTarget } from './reply-edit';

export async function retryMessage(view: ChatView, row: MessageRow): Promise<void> {
  const localId = pendingIdOfRow(row);
  if (localId) await useMessageStore.getState().retrySend(view.context(), localId);
}

const rowsOf = (view: ChatView) => useMessageStore.getState().byConversation[view.chatId]?.rows ?? [];

/** Finds the message if it was delivered while its menu was open. */
const findDeliveredRow = (view: ChatView, { clientMessageId }: MessageRow) =>
  rowsOf(view).find((row) => row.messageId && clientMessageId && row.clientMessageId === clientMessageId);

/**
 * Cancels an unsent message; if it is delivered anyway, the store deletes it. Returns false if it stays
 * pending.
 */
export async function cancelMessage(view: ChatView, row: MessageRow): Promise<boolean> {
  closeMessageMenu(view);
  const { discardPendingMessage, deleteMessageAction } = useMessageStore.getState();
  const deliveredId = findDeliveredRow(view, row)?.messageId;
  const localId = pendingIdOfRow(row);
  try {
    if (deliveredId) showFailure(view, await deleteMessageAction(view.chatId, deliveredId));
    else if (localId) await discardPendingMessage(view.chatId, localId);
    return true;
  } catch (error) {
    showDeleteError(view, error);
    return false;
  }
}

function getReplyTarget(view: ChatView, { replyToMessageId }: MessageRow, quote: QuoteRange | null) {
  if (!replyToMessageId) return null;
  const original = rowsOf(view).find(({ messageId }) => messageId === replyToMessageId);
  if (original) return createReplyTarget(view, original, quote);
  // A reply to an old message that is not loaded stays a reply.
  return { messageId: replyToMessageId, label: 'Ответ', preview: 'Сообщение', quote };
}

/** Turns an unsent message back into a draft, with its reply target and files except the `excluded` ones. */
export async function editUnsentMessage(
  view: ChatView,
  row: MessageRow,
  excluded: OutgoingAttachment[] = [],
): Promise<void> {
  closeMessageMenu(view);
  const { pendingAttachments, clientMessageId } = row;
  const files = clientMessageId ? await moveUploadsToComposer(clientMessageId, pendingAttachments) : [];
  const deliveredRow = findDeliveredRow(view, row);
  if (deliveredRow) return beginEdit(view, deliveredRow);
  const isCancelled = await cancelMessage(view, row);
  // With files, the message must return to the composer, which already has their uploads.
  if (!isCancelled && row.attachmentTransferIds.length === 0) return;
  const { text, range } = splitQuoteRange(row.renderText ?? '');
  const remainingFiles = files.filter((_, index) => !excluded.includes(pendingAttachments[index]!));
  returnToComposer(view, text, remainingFiles.map(restageAttachment));
  view.store.setState({ editTarget: null, replyTarget: getReplyTarget(view, row, range) });
  focusComposer(view);
}

/** Removes files from an unsent message. The rest returns to the composer. */
export async function removeUnsentFiles(
  view: ChatView,
  row: MessageRow,
  files: OutgoingAttachment[],
): Promise<void> {
  const wouldBeEmpty =
    !splitQuoteRange(row.renderText ?? '').text && files.length === row.pendingAttachments.length;
  await (wouldBeEmpty ? cancelMessage(view, row) : editUnsentMessage(view, row, files));
}
