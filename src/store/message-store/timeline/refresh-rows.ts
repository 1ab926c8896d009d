/**
 * A chat shows its messages as they are stored on the device. Code that changes a message writes it there and
 * need not care about open chats: each write is reported, and the chats that show the message read it again.
 */
import { perAccountAndMode } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import type { MessageRow } from '@/model/types/timeline';
import { onLocalMessagesChanged } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { messageState } from '../state';
import { readAndPaint, rowsOf, updateTimeline } from './timelines';
import { readRows } from './window';

const log = createDevLogger('message-store');

/**
 * By chat, the keys of rows that were written since they were last read; the chat's own id stands for all of
 * them.
 */
const getWrittenKeys = perAccountAndMode(() => new Map<string, Set<string>>());

export function subscribeToStoredMessages(): void {
  onLocalMessagesChanged((change) => {
    if (!change.conversationIds) refreshRows(change.messageIds ?? change.rowKeys);
    else if (change.areCleared) refreshRows(change.conversationIds);
  });
}

/** Reads rows again in the chats that show them. The id of a chat stands for all its rows. */
export function refreshRows(keys: string[]): void {
  if (keys.length === 0) return;
  const writtenKeys = getWrittenKeys();
  for (const conversationId of Object.keys(messageState.getState().byConversation)) {
    const pendingKeys = writtenKeys.get(conversationId);
    if (pendingKeys) for (const key of keys) pendingKeys.add(key);
    else {
      writtenKeys.set(conversationId, new Set(keys));
      reloadWrittenRows(conversationId).catch((error) =>
        log('reading a changed chat failed', { conversationId, error }),
      );
    }
  }
}

async function reloadWrittenRows(conversationId: string): Promise<void> {
  const writtenKeys = getWrittenKeys();
  const read = async () => {
    const keys = writtenKeys.get(conversationId)!;
    writtenKeys.delete(conversationId);
    const includesAll = keys.has(conversationId);
    const displayedRows = rowsOf(conversationId).filter(({ key }) => includesAll || keys.has(key));
    return {
      keys: new Set(displayedRows.map(({ key }) => key)),
      ...(await readRows(conversationId, displayedRows, ownUserId())),
    };
  };
  await readAndPaint(conversationId, read, ({ keys, unsent, messages }) => {
    if (keys.size === 0) return;
    const storedRows = new Map([...messages, ...unsent.map((row) => [row.key, row] as const)]);
    const replaceRow = (row: MessageRow): MessageRow[] => {
      if (!keys.has(row.key)) return [row];
      const storedRow = storedRows.get(row.key);
      if (!storedRow) {
        // A sent message has left the outbox, and stays here until the stored one replaces it.
        const isSent = row.sequence === null && row.sendStatus === 'delivered';
        return isSent ? [row] : [];
      }
      const isBeingDecrypted = storedRow.decodeStatus === 'pending';
      return [isBeingDecrypted ? row : storedRow];
    };
    updateTimeline(conversationId, ({ rows }) => {
      const isNew = ({ key }: MessageRow) => rows.every((row) => row.key !== key);
      return { rows: [...unsent.filter(isNew), ...rows.flatMap(replaceRow)] };
    });
  });
}
