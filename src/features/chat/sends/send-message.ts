import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../contract';
import { appendQuoteRange } from './quote-range';

/**
 * Sends what was written, or saves it as an edit. Resolves false when the text found no place, so that
 * the composer can have it back; a refused message keeps its text in its own failed row.
 */
export async function sendComposedText(view: ChatView, text: string): Promise<boolean> {
  const { editTarget, replyTarget } = view.store.getState();
  if (editTarget && !editTarget.isDraftRecall) return saveEdit(view, text);
  // Taken before the first wait: a second send must not answer the same message.
  view.store.setState({ errorLine: null, editTarget: null, replyTarget: null });
  try {
    await sendInCurrentThread(
      view,
      appendQuoteRange(text, replyTarget?.quote),
      replyTarget?.messageId ?? null,
    );
  } catch {
    view.store.setState({ errorLine: 'Не удалось отправить сообщение — попробуйте ещё раз', replyTarget });
    return false;
  }
  view.timeline?.scrollToNewest({ animated: true });
  return true;
}

/** Every new message of the chat takes this way. */
export async function sendInCurrentThread(view: ChatView, text: string, replyToMessageId: string | null) {
  await useMessageStore.getState().sendMessage(view.context(), text, replyToMessageId);
}

async function saveEdit(view: ChatView, text: string): Promise<boolean> {
  const { editTarget } = view.store.getState();
  if (!editTarget || (!text && editTarget.existingAttachments.length === 0)) return true;
  view.store.setState({ errorLine: null });
  const result = await useMessageStore
    .getState()
    .editMessage(view.context(), editTarget.messageId, text, editTarget.existingAttachments)
    .catch(() => ({ ok: false as const, error: 'Не удалось изменить сообщение — попробуйте ещё раз' }));
  if (!result.ok) {
    view.store.setState({ errorLine: result.error });
    return false;
  }
  view.store.setState({ editTarget: null });
  return true;
}
