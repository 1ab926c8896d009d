import type { MessageRow } from '@/messaging/types';
import { useMessageStore } from '@/store/message-store';
import { authorLabel, plainTextOf } from '../bubble/reply-quote';
import type { ChatView } from '../contract';
import { stripQuoteRange } from '../sends/quote-range';
import { closeMessageMenu } from './open-menu';

const PENDING = 'pending:';
const localIdOf = (row: MessageRow) => (row.key.startsWith(PENDING) ? row.key.slice(PENDING.length) : null);

export async function retryMessage(view: ChatView, row: MessageRow): Promise<void> {
  const localId = localIdOf(row);
  if (localId) await useMessageStore.getState().retrySend(view.context(), localId);
}

/** Takes a message back; should it still arrive, the store removes it there too. */
export async function cancelMessage(view: ChatView, row: MessageRow): Promise<void> {
  closeMessageMenu(view);
  const localId = localIdOf(row);
  if (localId) await useMessageStore.getState().discardPendingMessage(view.chatId, localId);
}

/** Pulls an unsent message back into the composer, with the message it answers. */
export async function recallMessage(view: ChatView, row: MessageRow): Promise<void> {
  const localId = localIdOf(row);
  if (!localId) return closeMessageMenu(view);
  await cancelMessage(view, row);
  const rows = useMessageStore.getState().byConversation[view.chatId]?.rows ?? [];
  const answered = rows.find(({ messageId }) => messageId !== null && messageId === row.replyToMessageId);
  const { detail, people } = view.store.getState();
  view.store.setState({
    editTarget: {
      messageId: `pending-recall-${localId}`,
      initialText: stripQuoteRange(row.renderText ?? ''),
      existingAttachments: [],
      isDraftRecall: true,
    },
    replyTarget: answered?.messageId
      ? {
          messageId: answered.messageId,
          preview: plainTextOf(answered),
          label: authorLabel(answered, detail, people),
        }
      : null,
  });
  view.composer?.focus();
}
