import { ownUserId } from '@/core/current-account';
import { contextOfRecord } from '@/messaging/chat-context';
import { isImageAttachment, type MessageAttachment } from '@/model/contents/attachments';
import { deletionMessage, deletionTitle, filesDeletionTitle } from '@/model/deletion-texts';
import { parseAttachmentMessage } from '@/model/message-content';
import { stripQuoteRange } from '@/model/quote-range';
import type { SharedMediaEntry } from '@/model/types/groups';
import { getLocalConversation } from '@/storage/conversations';
import { readMessageTexts } from '@/storage/messages';
import { confirmAction } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { toast } from '@/store/toast';

const FAILED = 'Не удалось удалить';

/** What deleting the selected entries does to one message. */
interface Deletion {
  messageId: string;
  conversationId: string;
  isOwn: boolean;
  entries: SharedMediaEntry[];
  caption: string;
  /** Files that remain in the user's own message; null if the whole message is deleted. */
  remainingFiles: MessageAttachment[] | null;
  deletesOtherContent: boolean;
}

/** Prevents a second tap from opening another dialog. */
let isPlanning = false;

/**
 * Deletes the selected entries after a confirmation. Links are deleted together with their message, and so
 * are other users' files, because only whole messages can be hidden.
 */
export async function deleteSharedItems(entries: SharedMediaEntry[]): Promise<void> {
  if (isPlanning) return;
  isPlanning = true;
  const deletions = await planDeletions(entries).finally(() => {
    isPlanning = false;
  });
  if (deletions.length === 0) return toast(FAILED);
  const files = entries.flatMap(({ attachment }) => attachment ?? []);
  const title =
    files.length === entries.length
      ? filesDeletionTitle(files.length, files.every(isImageAttachment))
      : deletionTitle(deletions.length);
  const chat = await getLocalConversation(deletions[0]!.conversationId);
  const consequence = deletionMessage({
    includesOwn: deletions.some(({ isOwn }) => isOwn),
    includesOthers: deletions.some(({ isOwn }) => !isOwn),
    isGroup: chat?.type === 'group',
  });
  const message = [
    getWholeMessageWarning(deletions.filter(({ deletesOtherContent }) => deletesOtherContent).length),
    consequence,
  ];
  confirmAction(title, message.filter(Boolean).join(' ') || undefined, 'Удалить', () =>
    deleteEntries(entries),
  );
}

function getWholeMessageWarning(count: number): string {
  if (count === 0) return '';
  return `${count === 1 ? 'Сообщение исчезнет' : 'Сообщения исчезнут'} целиком, со всеми файлами.`;
}

/** Reads the current messages, because the list may be outdated. Keeps files whose message is unreadable. */
async function planDeletions(entries: SharedMediaEntry[]): Promise<Deletion[]> {
  const ids = [...new Set(entries.map(({ messageId }) => messageId))];
  const texts = await readMessageTexts(ids);
  return ids.flatMap((messageId) => {
    const selected = entries.filter((entry) => entry.messageId === messageId);
    const { conversationId, senderId } = selected[0]!;
    const isOwn = senderId === ownUserId();
    const text = texts.find((message) => message.messageId === messageId)?.renderText;
    const hasLink = selected.some(({ attachment }) => !attachment);
    if (!text && !hasLink) return [];
    const { caption, attachments } = parseAttachmentMessage(text);
    const remainingFiles = attachments.filter(
      ({ attachmentId }) => !selected.some(({ attachment }) => attachment?.attachmentId === attachmentId),
    );
    const hasUnselectedText = !hasLink && stripQuoteRange(caption ?? '') !== '';
    const hasOtherContent = remainingFiles.length > 0 || hasUnselectedText;
    const isPartial = isOwn && !hasLink && hasOtherContent;
    return {
      messageId,
      conversationId,
      isOwn,
      entries: selected,
      caption: caption ?? '',
      remainingFiles: isPartial ? remainingFiles : null,
      deletesOtherContent: hasOtherContent && !isPartial,
    };
  });
}

async function deleteEntries(entries: SharedMediaEntry[]): Promise<void> {
  const deletions = await planDeletions(entries);
  const deletedKeys: string[] = [];
  const messageCount = new Set(entries.map(({ messageId }) => messageId)).size;
  const hasUnreadableMessages = deletions.length < messageCount;
  let failure = hasUnreadableMessages ? FAILED : null;
  const recordResult = (result: { ok: boolean; error?: string }, ids: string[]) => {
    if (result.ok) deletedKeys.push(...ids);
    else failure = result.error || FAILED;
  };
  for (const deletion of deletions) {
    if (deletion.remainingFiles) {
      recordResult(
        await removeFiles(deletion, deletion.remainingFiles),
        deletion.entries.map(({ key }) => key),
      );
    }
  }
  const wholeMessages = deletions.filter(({ remainingFiles }) => !remainingFiles);
  for (const conversationId of new Set(wholeMessages.map((deletion) => deletion.conversationId))) {
    const messages = wholeMessages.filter((deletion) => deletion.conversationId === conversationId);
    const ids = messages.map(({ messageId }) => messageId);
    recordResult(await useMessageStore.getState().deleteMessagesAction(conversationId, messages), ids);
  }
  const { removeMessages, clear } = useSharedMediaSelection.getState();
  removeMessages?.(deletedKeys);
  clear();
  if (failure) toast(failure);
}

async function removeFiles(
  { conversationId, messageId, caption }: Deletion,
  remainingFiles: MessageAttachment[],
) {
  const chat = await getLocalConversation(conversationId);
  if (!chat) return { ok: false };
  return useMessageStore.getState().editMessage(contextOfRecord(chat), messageId, caption, remainingFiles);
}
