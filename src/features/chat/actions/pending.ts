import { stagedAgain } from '@/features/media/picking/staged';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { type QuoteRange, splitQuoteRange } from '@/model/quote-range';
import { pendingIdOfRow } from '@/model/row-keys';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { takeBackFiles } from '@/store/message-store/sending/attachments';
import type { ChatView } from '../contract';
import { focusComposer } from '../focus-composer';
import { giveBack } from '../sends/send-message';
import { tellFailure, tellNotDeleted } from './delete';
import { closeMessageMenu } from './open-menu';
import { beginEdit, replyTargetFor } from './reply-edit';

export async function retryMessage(view: ChatView, row: MessageRow): Promise<void> {
  const localId = pendingIdOfRow(row);
  if (localId) await useMessageStore.getState().retrySend(view.context(), localId);
}

const rowsOf = (view: ChatView) => useMessageStore.getState().byConversation[view.chatId]?.rows ?? [];

/** The message may have arrived while its menu was open. */
const arrivedRow = (view: ChatView, { clientMessageId }: MessageRow) =>
  rowsOf(view).find((row) => row.messageId && clientMessageId && row.clientMessageId === clientMessageId);

/** Takes a message back; should it still arrive, the store removes it there too. False when it waits on. */
export async function cancelMessage(view: ChatView, row: MessageRow): Promise<boolean> {
  closeMessageMenu(view);
  const { discardPendingMessage, deleteMessageAction } = useMessageStore.getState();
  const arrivedId = arrivedRow(view, row)?.messageId;
  const localId = pendingIdOfRow(row);
  try {
    if (arrivedId) tellFailure(view, await deleteMessageAction(view.chatId, arrivedId));
    else if (localId) await discardPendingMessage(view.chatId, localId);
    return true;
  } catch (error) {
    tellNotDeleted(view)(error);
    return false;
  }
}

function answeredBy(view: ChatView, { replyToMessageId }: MessageRow, quote: QuoteRange | null) {
  if (!replyToMessageId) return null;
  const answered = rowsOf(view).find(({ messageId }) => messageId === replyToMessageId);
  if (answered) return replyTargetFor(view, answered, quote);
  // An old message that is not loaded is answered all the same.
  return { messageId: replyToMessageId, label: 'Ответ', preview: 'Сообщение', quote };
}

/** Makes an unsent message a draft again, with its files, but for those that were `dropped`, and the message it answers. */
export async function recallMessage(
  view: ChatView,
  row: MessageRow,
  dropped: OutgoingAttachment[] = [],
): Promise<void> {
  closeMessageMenu(view);
  const { pendingAttachments, clientMessageId } = row;
  const files = clientMessageId ? await takeBackFiles(clientMessageId, pendingAttachments) : [];
  const arrived = arrivedRow(view, row);
  if (arrived) return beginEdit(view, arrived);
  const isGone = await cancelMessage(view, row);
  // One whose files were still to be uploaded cannot leave without them, and they are here.
  if (!isGone && row.attachmentTransferIds.length === 0) return;
  const { text, range } = splitQuoteRange(row.renderText ?? '');
  const wanted = files.filter((_, index) => !dropped.includes(pendingAttachments[index]!));
  giveBack(view, text, wanted.map(stagedAgain));
  view.store.setState({ editTarget: null, replyTarget: answeredBy(view, row, range) });
  focusComposer(view);
}

/** Takes files out of an unsent message. What is left of it waits in the composer. */
export async function dropFiles(view: ChatView, row: MessageRow, files: OutgoingAttachment[]): Promise<void> {
  const isEmpty =
    !splitQuoteRange(row.renderText ?? '').text && files.length === row.pendingAttachments.length;
  await (isEmpty ? cancelMessage(view, row) : recallMessage(view, row, files));
}
