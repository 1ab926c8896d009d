import { stagedAgain } from '@/features/media/picking/staged';
import { type QuoteRange, splitQuoteRange } from '@/model/quote-range';
import { pendingIdOfRow } from '@/model/row-keys';
import type { MessageRow } from '@/model/types/timeline';
import { takeBackFile } from '@/store/attachment-transfer-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../contract';
import { giveBack } from '../sends/send-message';
import { tellFailure } from './delete';
import { closeMessageMenu } from './open-menu';
import { beginEdit, focusComposer, replyTargetFor } from './reply-edit';

export async function retryMessage(view: ChatView, row: MessageRow): Promise<void> {
  const localId = pendingIdOfRow(row);
  if (localId) await useMessageStore.getState().retrySend(view.context(), localId);
}

const rowsOf = (view: ChatView) => useMessageStore.getState().byConversation[view.chatId]?.rows ?? [];

/** The message may have arrived while its menu was open. */
const arrivedRow = (view: ChatView, { clientMessageId }: MessageRow) =>
  rowsOf(view).find((row) => row.messageId && clientMessageId && row.clientMessageId === clientMessageId);

/** Takes a message back; should it still arrive, the store removes it there too. */
export async function cancelMessage(view: ChatView, row: MessageRow): Promise<void> {
  closeMessageMenu(view);
  const { discardPendingMessage, deleteMessageAction } = useMessageStore.getState();
  const arrivedId = arrivedRow(view, row)?.messageId;
  const localId = pendingIdOfRow(row);
  if (arrivedId) tellFailure(view, await deleteMessageAction(view.chatId, arrivedId));
  else if (localId) await discardPendingMessage(view.chatId, localId);
}

function answeredBy(view: ChatView, { replyToMessageId }: MessageRow, quote: QuoteRange | null) {
  if (!replyToMessageId) return null;
  const answered = rowsOf(view).find(({ messageId }) => messageId === replyToMessageId);
  if (answered) return replyTargetFor(view, answered, quote);
  // An old message that is not loaded is answered all the same.
  return { messageId: replyToMessageId, label: 'Ответ', preview: 'Сообщение', quote };
}

/** Makes an unsent message a draft again, with its files and the message it answers. */
export async function recallMessage(view: ChatView, row: MessageRow): Promise<void> {
  const arrived = arrivedRow(view, row);
  if (arrived) return beginEdit(view, arrived);
  closeMessageMenu(view);
  const files = await Promise.all(
    row.pendingAttachments.map(async (file, index) => {
      const kept = await takeBackFile(row.attachmentTransferIds[index]!);
      return stagedAgain({ ...file, localUri: kept ?? file.localUri });
    }),
  );
  await cancelMessage(view, row);
  const { text, range } = splitQuoteRange(row.renderText ?? '');
  giveBack(view, text, files);
  view.store.setState({ editTarget: null, replyTarget: answeredBy(view, row, range) });
  focusComposer(view);
}
