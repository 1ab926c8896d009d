import { perWorld } from '@/core/account-store';
import { ownUserId } from '@/core/this-account';
import type { MessageRow } from '@/model/types/timeline';
import { onLocalMessagesChanged } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { messageState } from '../state';
import { paintInTurn, rowsOf, updateTimeline } from './timelines';
import { readRows } from './window';

/**
 * What a chat shows of its messages is what the device has of them. Whoever changes one writes it there and need not think of
 * the chats: each write is told, and those that show the message read it anew.
 */

const log = createDevLogger('message-store');

/** By chat, the keys of rows that were written since they were read; its own id stands for all of them. */
const worldWritten = perWorld(() => new Map<string, Set<string>>());

export function followDevice(): void {
  onLocalMessagesChanged((change) => {
    if (!change.conversationIds) followWrites(change.messageIds ?? change.rowKeys);
    else if (change.areCleared) followWrites(change.conversationIds);
  });
}

export function followWrites(keys: string[]): void {
  if (keys.length === 0) return;
  const written = worldWritten();
  for (const conversationId of Object.keys(messageState.getState().byConversation)) {
    const waiting = written.get(conversationId);
    if (waiting) for (const key of keys) waiting.add(key);
    else {
      written.set(conversationId, new Set(keys));
      readWritten(conversationId).catch((error) => log('chat not read anew', { conversationId, error }));
    }
  }
}

async function readWritten(conversationId: string): Promise<void> {
  const written = worldWritten();
  const read = async () => {
    const keys = written.get(conversationId)!;
    written.delete(conversationId);
    const isWhole = keys.has(conversationId);
    const shown = rowsOf(conversationId).filter(({ key }) => isWhole || keys.has(key));
    return {
      keys: new Set(shown.map(({ key }) => key)),
      ...(await readRows(conversationId, shown, ownUserId())),
    };
  };
  await paintInTurn(conversationId, read, ({ keys, unsent, messages }) => {
    if (keys.size === 0) return;
    const onDevice = new Map([...messages, ...unsent.map((row) => [row.key, row] as const)]);
    const renewed = (row: MessageRow): MessageRow[] => {
      if (!keys.has(row.key)) return [row];
      const next = onDevice.get(row.key);
      // A sent message has left the outbox, and stays here until the stored one takes its place.
      if (!next) return row.sequence === null && row.sendStatus === 'delivered' ? [row] : [];
      return [next.decodeStatus === 'pending' ? row : next]; // it is being opened
    };
    updateTimeline(conversationId, ({ rows }) => {
      const isNew = ({ key }: MessageRow) => rows.every((row) => row.key !== key);
      return { rows: [...unsent.filter(isNew), ...rows.flatMap(renewed)] };
    });
  });
}
