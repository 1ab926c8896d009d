import { perAccount } from '@/core/account-store';
import { isDecoyMode } from '@/core/this-account';
import type { CachedAttachment } from '@/messaging/attachments/cache';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { onServerEvent } from '@/session/server-events';
import { deletedAmong, listMessagesWithFile, onLocalMessagesChanged } from '@/storage/messages';
import type { MessageLocation } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';

/**
 * A transfer ends with the last message that has its file: nobody will see what it brings, and it may go on for long over
 * mobile data. Whoever takes messages away need not think of it.
 */

const log = createDevLogger('transfers');

/** Smaller files have come before anybody takes their message back. */
const SMALL_BYTES = 1_000_000;

/** By transfer. */
const accountHolders = perAccount(() => new Map<string, MessageLocation[]>());

export function holdTransfers(ids: string[], messages: MessageLocation[]) {
  for (const id of ids) accountHolders().set(id, messages);
}

type FindPosts = (attachmentId: string) => MessageLocation[];
let findPosts: FindPosts = () => [];

/** The feed knows messages that the device does not keep. */
export function setPostFinder(find: FindPosts) {
  findPosts = find;
}

/** Never fails. Files that no message has, like pictures of people, are held by nobody and come to their end. */
export async function findHolders({ attachmentId, size }: CachedAttachment): Promise<void> {
  if (size < SMALL_BYTES || isDecoyMode()) return;
  const holders = accountHolders();
  const posts = findPosts(attachmentId);
  try {
    holders.set(attachmentId, [...(await listMessagesWithFile(attachmentId)), ...posts]);
  } catch (error) {
    log('messages of a file not read', { error: String(error) }); // it comes to its end
  }
}

/** Called once, for the life of the process. */
export function endWithMessages(cancelTransfer: (id: string) => void) {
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
  onInboxApplied((_changed, removedIds) => dropChats(removedIds)); // out of a group
  onLocalMessagesChanged(({ messageIds, conversationIds, ...change }) => {
    if (isDecoyMode()) return;
    if (conversationIds && 'areCleared' in change) return dropChats(conversationIds);
    const held = [...accountHolders().values()].flat().map((message) => message.messageId);
    const concerned = held.filter((id) => messageIds?.includes(id));
    if (concerned.length === 0) return;
    deletedAmong(concerned).then(
      (deleted) => drop(({ messageId }) => deleted.has(messageId)),
      (error) => log('messages of a file not read', { error: String(error) }),
    );
  });
}
