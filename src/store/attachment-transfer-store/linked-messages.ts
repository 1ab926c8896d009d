import { perAccount } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import type { CachedAttachment } from '@/messaging/attachments/cache';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { onServerEvent } from '@/session/server-events';
import { findDeletedMessages, listMessagesWithFile, onLocalMessagesChanged } from '@/storage/messages';
import type { MessageLocation } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';

/**
 * A transfer is cancelled with the last message that has its file: no one would see the result, and it could
 * use mobile data for a long time. Code that removes messages need not handle this.
 */

const log = createDevLogger('transfers');

/** Smaller files finish before anyone deletes their message. */
const SMALL_BYTES = 1_000_000;

/** Messages by transfer ID. */
const accountHolders = perAccount(() => new Map<string, MessageLocation[]>());

export function linkTransfersToMessages(ids: string[], messages: MessageLocation[]) {
  for (const id of ids) accountHolders().set(id, messages);
}

type FindPosts = (attachmentId: string) => MessageLocation[];
let findPosts: FindPosts = () => [];

/** Registers the feed's lookup: the feed knows messages that are not stored on the device. */
export function setPostFinder(find: FindPosts) {
  findPosts = find;
}

/** Never rejects. Files without a message, such as avatars, have no holders and always complete. */
export async function findMessagesWithTransfer({ attachmentId, size }: CachedAttachment): Promise<void> {
  if (size < SMALL_BYTES || isDecoyMode()) return;
  const holders = accountHolders();
  const posts = findPosts(attachmentId);
  try {
    holders.set(attachmentId, [...(await listMessagesWithFile(attachmentId)), ...posts]);
  } catch (error) {
    log('reading the messages of a file failed', { error: String(error) }); // the download runs to completion
  }
}

/** Called once, for the life of the process. */
export function cancelTransfersOfRemovedMessages(cancelTransfer: (id: string) => void) {
  const drop = (isGone: (message: MessageLocation) => boolean) => {
    const holders = accountHolders();
    for (const [id, messages] of holders) {
      const left = messages.filter((message) => !isGone(message));
      holders.set(id, left);
      if (left.length > 0 || messages.length === 0) continue;
      holders.delete(id);
      cancelTransfer(id);
    }
  };
  const dropChats = (ids: string[]) => drop(({ conversationId }) => ids.includes(conversationId));

  onServerEvent('message.deleted', (event) => drop(({ messageId }) => messageId === event.messageId));
  onInboxApplied((_changed, removedIds) => dropChats(removedIds)); // removed from a group
  onLocalMessagesChanged(({ messageIds, conversationIds, ...change }) => {
    if (isDecoyMode()) return;
    if (conversationIds && 'areCleared' in change) return dropChats(conversationIds);
    const held = [...accountHolders().values()].flat().map((message) => message.messageId);
    const concerned = held.filter((id) => messageIds?.includes(id));
    if (concerned.length === 0) return;
    findDeletedMessages(concerned).then(
      (deleted) => drop(({ messageId }) => deleted.has(messageId)),
      (error) => log('reading the messages of a file failed', { error: String(error) }),
    );
  });
}
