/**
 * A transfer is cancelled with the last message that has its file: no one would see the result, and it could
 * use mobile data for a long time. Code that removes messages need not handle this.
 */
import { perAccount } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import type { CachedAttachment } from '@/messaging/attachments/cache';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { onServerEvent } from '@/session/server-events';
import { findDeletedMessages, listMessagesWithFile, onLocalMessagesChanged } from '@/storage/messages';
import type { MessageLocation } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('transfers');

/** Smaller files finish before anyone deletes their message. */
const SMALL_BYTES = 1_000_000;

/** Messages by transfer ID. */
const accountLinkedMessages = perAccount(() => new Map<string, MessageLocation[]>());

export function linkTransfersToMessages(ids: string[], messages: MessageLocation[]) {
  for (const id of ids) accountLinkedMessages().set(id, messages);
}

type FindPosts = (attachmentId: string) => MessageLocation[];
let findPosts: FindPosts = () => [];

/** Registers the feed's lookup: the feed knows messages that are not stored on the device. */
export function setPostFinder(find: FindPosts) {
  findPosts = find;
}

/** Never rejects. Files without a message, such as avatars, are always downloaded completely. */
export async function linkDownloadToMessages({ attachmentId, size }: CachedAttachment): Promise<void> {
  if (size < SMALL_BYTES || isDecoyMode()) return;
  const linkedMessages = accountLinkedMessages();
  const posts = findPosts(attachmentId);
  try {
    linkedMessages.set(attachmentId, [...(await listMessagesWithFile(attachmentId)), ...posts]);
  } catch (error) {
    log('reading the messages of a file failed', { error: String(error) }); // the download runs to completion
  }
}

/** Called once, for the life of the process. */
export function cancelTransfersOfRemovedMessages(cancelTransfer: (id: string) => void) {
  const unlinkMessages = (isRemoved: (message: MessageLocation) => boolean) => {
    const linkedMessages = accountLinkedMessages();
    for (const [id, messages] of linkedMessages) {
      const remaining = messages.filter((message) => !isRemoved(message));
      linkedMessages.set(id, remaining);
      const wasLastRemoved = messages.length > 0 && remaining.length === 0;
      if (!wasLastRemoved) continue;
      linkedMessages.delete(id);
      cancelTransfer(id);
    }
  };
  const unlinkChats = (ids: string[]) => unlinkMessages(({ conversationId }) => ids.includes(conversationId));

  onServerEvent('message.deleted', (event) =>
    unlinkMessages(({ messageId }) => messageId === event.messageId),
  );
  onInboxApplied((_changed, removedIds) => unlinkChats(removedIds)); // removed from a group
  onLocalMessagesChanged(({ messageIds, conversationIds, ...change }) => {
    if (isDecoyMode()) return;
    if (conversationIds && 'areCleared' in change) return unlinkChats(conversationIds);
    const linkedIds = [...accountLinkedMessages().values()].flat().map((message) => message.messageId);
    const affected = linkedIds.filter((id) => messageIds?.includes(id));
    if (affected.length === 0) return;
    findDeletedMessages(affected).then(
      (deletedIds) => unlinkMessages(({ messageId }) => deletedIds.has(messageId)),
      (error) => log('reading the messages of a file failed', { error: String(error) }),
    );
  });
}
