import { appendQuoteRange } from '@/model/quote-range';
import { useDraftStore } from '@/store/draft-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView, EditTarget } from '../contract';
import { announce, isSpaceNotices } from './announce';
import { announcementOf } from './slash-commands';

/** Sends what was written, or saves it as an edit. A text that found no place comes back into the composer. */
export async function sendComposedText(view: ChatView, text: string): Promise<void> {
  const { editTarget, replyTarget } = view.store.getState();
  // Taken before the first wait: a second send must not answer or edit the same message.
  view.store.setState({ errorLine: null, editTarget: null });
  if (editTarget) return saveEdit(view, editTarget, text);
  const announcement = isSpaceNotices(view) ? announcementOf(text) : null;
  if (announcement !== null) {
    const errorLine = await announce(view, announcement);
    if (errorLine) giveBack(view, `/noty ${announcement}`);
    view.store.setState({ errorLine });
    return;
  }
  view.store.setState({ replyTarget: null });
  if (!view.timeline) openAtEnd(view);
  try {
    // A refused message keeps its text in its own failed row.
    await sendInCurrentThread(
      view,
      appendQuoteRange(text, replyTarget?.quote),
      replyTarget?.messageId ?? null,
    );
  } catch {
    view.store.setState({ errorLine: 'Не удалось отправить сообщение — попробуйте ещё раз', replyTarget });
    giveBack(view, text);
  }
}

/** Who writes before the messages are there wants to see his own, not the first unread one. */
function openAtEnd(view: ChatView) {
  void useMessageStore.getState().openConversation(view.context(), { atEnd: true });
}

/** Every new message of the chat takes this way. */
export async function sendInCurrentThread(view: ChatView, text: string, replyToMessageId: string | null) {
  await useMessageStore.getState().sendMessage(view.context(), text, replyToMessageId);
}

/** Into the composer of new messages, or into the draft it will start with. */
export function giveBack(view: ChatView, text: string) {
  if (view.composer && !view.store.getState().editTarget) return view.composer.restoreText(text);
  const { draftsByConversation, setDraft } = useDraftStore.getState();
  setDraft(view.chatId, [text, draftsByConversation[view.chatId]].filter(Boolean).join('\n'));
}

/** The message shows its new text at once; should the server refuse it, the edit goes on. */
async function saveEdit(view: ChatView, target: EditTarget, text: string): Promise<void> {
  if (!text && target.existingAttachments.length === 0) return;
  const result = await useMessageStore
    .getState()
    .editMessage(view.context(), target.messageId, text, target.existingAttachments);
  if (result.ok) return;
  view.store.setState({ errorLine: result.error });
  const isFree = view.composer && !view.store.getState().editTarget;
  if (isFree) view.store.setState({ editTarget: { ...target, initialText: text } });
  else giveBack(view, text);
}
