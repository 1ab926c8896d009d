import { AccountChangedError, createAccountWait } from '@/core/current-account';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { getErrorReason } from '@/session/request-errors';
import { failureMessage } from '@/store/failure-message';
import type { ChatView, ReplyTarget } from '../chat-view';
import { getThreadForNewMessage } from '../threads/choose-topic';
import { type NewMessage, sendInThread } from './send-message';

/** Files of a message, which may still be in preparation when the user sends it. */
type Files = OutgoingAttachment[] | Promise<OutgoingAttachment[]>;

/** Removes the reply target from the composer and returns it. The text written there stays. */
export function claimReply(view: ChatView): ReplyTarget | null {
  const { replyTarget } = view.store.getState();
  view.store.setState({ errorLine: null, replyTarget: null });
  return replyTarget;
}

export async function sendAndScrollToNewest(
  view: ChatView,
  message: NewMessage,
  threadId = getThreadForNewMessage(view, message.replyTo?.messageId),
) {
  await sendInThread(view, message, threadId);
  view.timeline?.scrollToNewest();
}

/** Returns false if the device could not store the message. */
export async function sendOrShowError(
  view: ChatView,
  failure: string,
  message: NewMessage,
  files?: Files,
): Promise<boolean> {
  // Before the files are ready: another thread may open meanwhile.
  const threadId = getThreadForNewMessage(view, message.replyTo?.messageId);
  const waitForAccount = createAccountWait();
  try {
    const attachments = files && (await files);
    if (files && !(await waitForAccount())) throw new AccountChangedError();
    await sendAndScrollToNewest(view, { ...message, attachments }, threadId);
    return true;
  } catch (error) {
    if (error instanceof AccountChangedError) return true; // the composer would be the next user's
    const reason = getErrorReason(error);
    view.store.setState({ errorLine: failureMessage(error, reason ? `${failure}: ${reason}` : failure) });
    return false;
  }
}

/** Sends content that is chosen, drawn or recorded instead of written, encoded in `text`. */
export async function sendContent(view: ChatView, failure: string, text: string, files?: Files) {
  await sendOrShowError(view, failure, { text, replyTo: claimReply(view) }, files);
}
