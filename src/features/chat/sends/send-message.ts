import { AccountChangedError, createAccountWait } from '@/core/current-account';
import { prepareForSend } from '@/features/media/picking/prepare';
import { addStagedFiles, type StagedAttachment } from '@/features/media/picking/staged-files';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { parseAttachmentMessage } from '@/model/message-content';
import { appendQuoteRange } from '@/model/quote-range';
import { getMessageViews } from '@/storage/messages';
import { useDraftStore } from '@/store/draft-store';
import { failureMessage } from '@/store/failure-message';
import { isChatInView, useMessageStore } from '@/store/message-store';
import type { ChatView, EditTarget, ReplyTarget } from '../chat-view';
import { createBotThreadForMessage } from '../threads/bot-threads';
import { getDraftKey, getThreadForNewMessage } from '../threads/choose-topic';
import { announce, isSpaceNotices } from './announce';
import { prepareForEdit } from './prepare-for-edit';
import { parseAnnouncement } from './slash-commands';

/** Sends the composed text, or saves it as an edit. If it cannot be stored, it returns to the composer. */
export async function sendComposedText(view: ChatView, text: string): Promise<void> {
  const { editTarget, replyTarget, staged } = view.store.getState();
  // Cleared before the first await: a second send must not reply to or edit the same message.
  view.store.setState({ errorLine: null, editTarget: null });
  if (editTarget) return saveEdit(view, editTarget, text);
  if (isSpaceNotices(view)) {
    const errorLine = await announce(view, parseAnnouncement(text));
    if (errorLine) returnToComposer(view, text);
    view.store.setState({ errorLine });
    return;
  }
  view.store.setState({ replyTarget: null, staged: [] });
  const threadId = getThreadForNewMessage(view, replyTarget?.messageId);
  const waitForAccount = createAccountWait();
  try {
    // Without an await, the message appears at the same moment as the composer clears.
    const attachments = staged.length > 0 ? await prepareForSend(staged) : [];
    if (staged.length > 0 && !(await waitForAccount())) return;
    const message = { text: appendQuoteRange(text, replyTarget?.quote), replyTo: replyTarget, attachments };
    await sendInThread(view, message, threadId);
  } catch (error) {
    if (error instanceof AccountChangedError) return; // the draft would be the next user's
    // Not stored on the device. A message that only the server rejects keeps its text and files in a failed
    // row.
    view.store.setState({ errorLine: getSendErrorMessage(error) });
    returnToComposer(view, text, staged);
  }
}

export const getSendErrorMessage = (error: unknown): string =>
  failureMessage(error, 'Не удалось отправить сообщение — попробуйте ещё раз');

/** Sending before the messages have loaded opens the chat at its end, and marks the rest as read. */
async function openAtEnd(view: ChatView) {
  const { activeConversationId, openConversation } = useMessageStore.getState();
  if (activeConversationId !== view.chatId) return; // the user left while the files were being prepared
  await openConversation(view.context(), { atEnd: true });
  // Otherwise the user has not seen later messages.
  if (isChatInView(view.chatId)) view.timeline?.markReadToEnd();
}

export interface NewMessage {
  text: string;
  replyTo: ReplyTarget | null;
  attachments?: OutgoingAttachment[];
  /** The bot whose inline result it is. */
  viaBotUserId?: string;
}

/**
 * Sends a message; all new messages of the chat go through here. The caller determines `threadId` before it
 * prepares files, as another thread may open meanwhile. If the device cannot store the message, the composer
 * gets its reply target back.
 */
export async function sendInThread(view: ChatView, message: NewMessage, threadId: string | null) {
  if (!view.timeline) void openAtEnd(view);
  const { text, replyTo, attachments, viaBotUserId } = message;
  const replyToMessageId = replyTo?.messageId ?? null;
  const threadOptions = threadId ? { threadId } : createBotThreadForMessage(view, { text, replyToMessageId });
  const options = { ...threadOptions, viaBotUserId };
  const { sendMessage } = useMessageStore.getState();
  try {
    await sendMessage(view.context(), text, replyToMessageId, null, attachments, options);
  } catch (error) {
    view.store.setState(({ replyTarget }) => ({ replyTarget: replyTarget ?? replyTo }));
    throw error;
  }
}

/** Returns text and files to the composer for new messages, or to the draft it will start with. */
export function returnToComposer(view: ChatView, text: string, files: StagedAttachment[] = []) {
  if (files.length > 0) view.store.setState(({ staged }) => ({ staged: addStagedFiles(files, staged) }));
  if (view.composer && !view.store.getState().editTarget) return view.composer.restoreText(text);
  const { draftsByConversation, setDraft } = useDraftStore.getState();
  const draftKey = getDraftKey(view);
  setDraft(draftKey, [text, draftsByConversation[draftKey]].filter(Boolean).join('\n'));
}

/** Returns what a message contains now, even if the chat no longer shows it. Null if it cannot be read. */
async function readContent(messageId: string) {
  const views = await getMessageViews([messageId]).catch(() => null);
  const text = views?.get(messageId)?.renderText;
  return text ? parseAttachmentMessage(text) : null;
}

/** Saves an edit. The message shows its new text immediately; if the server rejects it, the edit reopens. */
async function saveEdit(view: ChatView, target: EditTarget, text: string): Promise<void> {
  const isTextUnchanged = text === target.originalText;
  if (isTextUnchanged && target.staged.length === 0) return;
  const waitForAccount = createAccountWait();
  const files = target.staged.length > 0 ? await prepareForEdit(target.staged) : null;
  if (!(await waitForAccount())) return;
  const current = await readContent(target.messageId);
  if (!(await waitForAccount())) return;
  // The message may have been changed since the edit was started.
  const attachments = current?.attachments ?? target.existingAttachments;
  const newText = isTextUnchanged && current ? (current.caption ?? '') : text;
  if (!files && !newText && attachments.length === 0) return;
  const { editMessage, editWithFiles } = useMessageStore.getState();
  const edit = [view.context(), target.messageId, newText, attachments] as const;
  const result = files ? await editWithFiles(...edit, files) : await editMessage(...edit);
  if (result.ok) return;
  view.store.setState({ errorLine: result.error });
  const isComposerFree = view.composer && !view.store.getState().editTarget;
  const reopenedTarget = { ...target, originalText: isTextUnchanged ? text : null, initialText: text };
  if (isComposerFree) view.store.setState({ editTarget: reopenedTarget });
  else returnToComposer(view, text, target.staged);
}
