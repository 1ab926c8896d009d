import type { SqlStep } from '@/platform/sql';
import { getLocalDb } from '../local-db';
import { createInsertSteps, toFlag } from '../rows';
import type { ConversationSyncState } from '../types';

type StoredState = Omit<ConversationSyncState, 'hasMoreHistory'> & { hasMoreHistory: number };

export async function getSyncState(conversationId: string): Promise<ConversationSyncState | null> {
  const db = await getLocalDb();
  const row = await db.getFirst<StoredState>(
    'SELECT * FROM conversation_sync_state WHERE conversationId = ?',
    [conversationId],
  );
  return row && { ...row, hasMoreHistory: row.hasMoreHistory === 1 };
}

/** Leaves the change revision unchanged. */
export async function upsertSyncState(state: ConversationSyncState): Promise<void> {
  const db = await getLocalDb();
  await db.run(
    `INSERT INTO conversation_sync_state
      (conversationId, newestSequence, oldestSequence, nextHistoryCursor, hasMoreHistory, lastSyncedAt)
      VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT(conversationId) DO UPDATE SET
      newestSequence = excluded.newestSequence, oldestSequence = excluded.oldestSequence,
      nextHistoryCursor = excluded.nextHistoryCursor, hasMoreHistory = excluded.hasMoreHistory,
      lastSyncedAt = excluded.lastSyncedAt`,
    [
      state.conversationId,
      state.newestSequence,
      state.oldestSequence,
      state.nextHistoryCursor,
      toFlag(state.hasMoreHistory),
      state.lastSyncedAt,
    ],
  );
}

export async function getChangeRevision(conversationId: string): Promise<string | null> {
  return (await getSyncState(conversationId))?.changeRevision ?? null;
}

export async function setChangeRevision(conversationId: string, revision: string): Promise<void> {
  const db = await getLocalDb();
  await db.run(
    `INSERT INTO conversation_sync_state (conversationId, changeRevision) VALUES (?, ?)
      ON CONFLICT(conversationId) DO UPDATE SET changeRevision = excluded.changeRevision`,
    [conversationId, revision],
  );
}

/** Marks a chat as complete on the device, and as read. */
export const createWholeHistorySteps = (conversationId: string, lastSequence: string): SqlStep[] => [
  ...createInsertSteps(
    'conversation_sync_state',
    ['conversationId', 'newestSequence', 'oldestSequence', 'hasMoreHistory'],
    [[conversationId, lastSequence, '1', 0]],
  ),
  ...createInsertSteps(
    'own_read_marks',
    ['conversationId', 'sequence', 'toldSequence'],
    [[conversationId, lastSequence, lastSequence]],
  ),
];
