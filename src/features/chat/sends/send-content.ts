import type { OutgoingAttachment } from '@/model/contents/attachments';
import { reasonOf } from '@/session/request-errors';
import { unlessNoRoom } from '@/store/no-room';
import type { ChatView, ReplyTarget } from '../contract';
import { threadOfNewMessage } from '../threads/choose-topic';
import { type NewMessage, sendInThread } from './send-message';

/** Files may still be made ready: the message belongs where the user was when he sent it. */
type Files = OutgoingAttachment[] | Promise<OutgoingAttachment[]>;

/** A message of its own beside the text in the composer. It answers what that text would have answered. */
export function takeReply(view: ChatView): ReplyTarget | null {
  const { replyTarget } = view.store.getState();
  view.store.setState({ errorLine: null, replyTarget: null });
  return replyTarget;
}

export async function sendAndShow(
  view: ChatView,
  message: NewMessage,
  threadId = threadOfNewMessage(view, message.answered?.messageId),
) {
  await sendInThread(view, message, threadId);
  view.timeline?.scrollToNewest();
}

/** False when the device had no place for the message. */
export async function sendOrTell(
  view: ChatView,
  failure: string,
  message: NewMessage,
  files?: Files,
): Promise<boolean> {
  const threadId = threadOfNewMessage(view, message.answered?.messageId);
  try {
    await sendAndShow(view, { ...message, attachments: await files }, threadId);
    return true;
  } catch (error) {
    const reason = reasonOf(error);
    view.store.setState({ errorLine: unlessNoRoom(error, reason ? `${failure}: ${reason}` : failure) });
    return false;
  }
}

/** Whatever is chosen, drawn or recorded rather than written. `text` holds it as it travels. */
export async function sendContent(view: ChatView, failure: string, text: string, files?: Files) {
  await sendOrTell(view, failure, { text, answered: takeReply(view) }, files);
}
