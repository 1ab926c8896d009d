import { ownUserId } from '@/core/current-account';
import { previewOf } from '@/model/graphemes';
import { stripMarkup } from '@/model/markup';
import type { PushCount, PushPreview } from '@/model/types/session';
import { countUnreadAfter } from '@/model/unread';
import type { SqlStep, SqlValue } from '@/platform/sql';
import { INBOX_COLUMNS } from '@/storage/conversations';
import { type Transaction, writeBatch, writeTransaction } from '@/storage/db-queues';
import { getLocalDb, type LocalDb } from '@/storage/local-db';
import { cancelPendingHides, readPendingPrefs } from '@/storage/pending-operations';
import { JSON_LIST, toFlag, toSql, unsentReadMarkCondition } from '@/storage/rows';
import type { LocalConversationRecord } from '@/storage/types';
import type { InboxDelta, InboxDeltaEntry } from './inbox-delta';

/**
 * How far the device has followed the account's inbox. Pages, pushes and full lists (baselines) can arrive
 * out of order, so each write compares revisions within its own transaction.
 */
export interface LocalInboxState {
  /** Null until the first full list. */
  revision: string | null;
  /** The inbox has mentioned chats that are missing here. */
  needsFullSync: boolean;
  lastSyncAt: string | null;
}

interface StateRow {
  revision: string;
  hasBaseline: number;
  needsFullSync: number;
  lastSyncAt: string | null;
}

const PREVIEW_TOLERANCE_MS = 5000;
const REVISION = /^\d{1,19}$/;

const readState = (db: Pick<LocalDb, 'getFirst'>) =>
  db.getFirst<StateRow>('SELECT * FROM local_inbox_state WHERE id = 1');

const writeState = (transaction: Transaction, revision: string, needsFullSync: boolean) =>
  transaction.run(
    `INSERT INTO local_inbox_state (id, revision, hasBaseline, needsFullSync, lastSyncAt) VALUES (1, ?, 1, ?, ?)
      ON CONFLICT(id) DO UPDATE SET revision = excluded.revision, hasBaseline = 1,
        needsFullSync = excluded.needsFullSync, lastSyncAt = excluded.lastSyncAt`,
    [revision, toFlag(needsFullSync), new Date().toISOString()],
  );

export async function getLocalInboxState(): Promise<LocalInboxState> {
  const row = await readState(await getLocalDb());
  return {
    revision: row?.hasBaseline ? row.revision : null,
    needsFullSync: row?.needsFullSync === 1,
    lastSyncAt: row?.lastSyncAt ?? null,
  };
}

/** Records that the full lists of this revision are on the device. The revision never goes back. */
export async function commitInboxBaseline(revision: string, needsFullSync = false): Promise<void> {
  await writeTransaction(async (transaction) => {
    const row = await readState(transaction);
    const isNewer = !row?.hasBaseline || BigInt(revision) > BigInt(row.revision);
    await writeState(transaction, isNewer ? revision : row.revision, needsFullSync);
  });
}

/** Requests a full sync: the device lacks chats that the inbox mentions and could not load them. */
export async function markFullSyncNeeded(): Promise<void> {
  const db = await getLocalDb();
  await db.run('UPDATE local_inbox_state SET needsFullSync = 1 WHERE id = 1');
}

export interface AppliedDelta {
  /** False if the device has no baseline yet, or already has a newer revision. */
  applied: boolean;
  /** How many of the chats are on the device. */
  changed: number;
  /** Chats that the page mentions and the device lacks. */
  unknownConversationIds: string[];
  /** Groups whose name, photo or settings are newer on the server. */
  outdatedConversationIds: string[];
}

export async function applyInboxDelta({ revision, conversations }: InboxDelta): Promise<AppliedDelta> {
  const createEmptyResult = (): AppliedDelta => ({
    applied: false,
    changed: 0,
    unknownConversationIds: [],
    outdatedConversationIds: [],
  });
  let result = createEmptyResult();
  await writeTransaction(async (transaction) => {
    result = createEmptyResult(); // the transaction may run again
    // Read in parallel, because the next writes of this tab wait for this transaction.
    const [row, pendingPrefs, knownChats] = await Promise.all([
      readState(transaction),
      readPendingPrefs(transaction),
      transaction.getAll<KnownChat>(...selectKnownChats(conversations)),
    ]);
    if (!row?.hasBaseline || BigInt(revision) < BigInt(row.revision)) return;
    // A newer message brings a chat back, even if the server does not know yet that it was hidden.
    const reappearingIds = conversations
      .filter(({ conversationId, lastMessageSequence }) => {
        const { hiddenAfter } = pendingPrefs.get(conversationId) ?? {};
        return hiddenAfter && lastMessageSequence && BigInt(lastMessageSequence) > BigInt(hiddenAfter);
      })
      .map(({ conversationId }) => conversationId);
    for (const id of reappearingIds) pendingPrefs.get(id)!.hidden = false;
    await cancelPendingHides(transaction, reappearingIds);
    const chatsById = new Map(knownChats.map((chat) => [chat.conversationId, chat]));
    const entries = conversations.map((received) => ({
      ...received,
      ...pendingPrefs.get(received.conversationId),
      unreadCount: countUnread(received, chatsById.get(received.conversationId)),
    }));
    for (const step of entries.flatMap(createEntrySteps)) await transaction.run(...step);
    // In this transaction, because no later page reports these chats again.
    await transaction.run('INSERT OR IGNORE INTO chats_to_ingest SELECT value FROM json_each(?)', [
      JSON.stringify(
        conversations.flatMap(({ conversationId, messages }) => (messages ? [conversationId] : [])),
      ),
    ]);
    for (const entry of entries) {
      const chat = chatsById.get(entry.conversationId);
      if (chat) result.changed += 1;
      if (isRemovedFromList(entry)) continue;
      if (!chat) result.unknownConversationIds.push(entry.conversationId);
      else if ((chat.metadataVersion ?? 0) < (entry.metadataVersion ?? 0))
        result.outdatedConversationIds.push(entry.conversationId);
    }
    await writeState(
      transaction,
      revision,
      row.needsFullSync === 1 || result.unknownConversationIds.length > 0,
    );
    result.applied = true;
  });
  return result;
}

interface KnownChat extends Pick<LocalConversationRecord, 'conversationId' | 'type' | 'metadataVersion'> {
  /** How far the user has read, as a decimal string. */
  readUpTo: string | null;
}

const selectKnownChats = (entries: InboxDeltaEntry[]): SqlStep => [
  `SELECT conversationId, type, metadataVersion, CAST(mark.sequence AS TEXT) AS readUpTo
    FROM local_conversations LEFT JOIN own_read_marks AS mark USING (conversationId)
    WHERE conversationId IN ${JSON_LIST}`,
  [JSON.stringify(entries.map(({ conversationId }) => conversationId))],
];

/**
 * Corrects the server's unread count, which includes messages that were read here until the server receives
 * the read mark.
 */
function countUnread(received: InboxDeltaEntry, chat: KnownChat | undefined): number {
  const { unreadCount, lastMessageSequence, messages = [] } = received;
  if (!chat?.readUpTo) return unreadCount;
  const mark = BigInt(chat.readUpTo);
  if (lastMessageSequence && BigInt(lastMessageSequence) <= mark) return 0;
  const count = countUnreadAfter(messages, mark, ownUserId(), chat.type === 'system');
  return Math.min(unreadCount, count ?? unreadCount);
}

export const isRemovedFromList = ({ removed, hidden, archived, secret }: InboxDeltaEntry) =>
  removed || (hidden && !archived && !secret);

const createEntrySteps = (entry: InboxDeltaEntry): SqlStep[] =>
  isRemovedFromList(entry)
    ? [['DELETE FROM local_conversations WHERE conversationId = ?', [entry.conversationId]]]
    : createUpdateSteps(entry);

function createUpdateSteps(entry: InboxDeltaEntry): SqlStep[] {
  const { conversationId, unreadCount, hasUnreadReaction, secret, spaceId } = entry;
  const values: Record<string, SqlValue> = { unreadCount, secret: toFlag(secret), spaceId };
  if (unreadCount === 0) values.hasUnreadMention = 0;
  if (hasUnreadReaction !== undefined) values.hasUnreadReaction = toFlag(hasUnreadReaction);
  else if (unreadCount === 0) values.hasUnreadReaction = 0;
  for (const column of INBOX_COLUMNS) {
    if (entry[column] !== undefined) values[column] = toSql(entry[column]);
  }

  const columns = Object.keys(values).map((column) => `${column} = ?`);
  return [
    [
      `UPDATE local_conversations SET ${columns.join(', ')} WHERE conversationId = ?`,
      [...Object.values(values), conversationId],
    ],
    ...createLastMessageSteps(entry),
  ];
}

const createLastMessageSteps = ({
  conversationId,
  lastMessageAt,
  lastMessageSequence,
}: InboxDeltaEntry): SqlStep[] =>
  lastMessageSequence
    ? [
        [
          `UPDATE local_conversations SET lastMessageAt = ?, lastMessageSequence = ? WHERE conversationId = ?
            AND (lastMessageSequence IS NULL OR CAST(lastMessageSequence AS INTEGER) < CAST(? AS INTEGER))`,
          [lastMessageAt, lastMessageSequence, conversationId, lastMessageSequence],
        ],
      ]
    : [];

/**
 * Stores when each chat's last message was sent, so that the chats are in order before the messages
 * themselves arrive.
 */
export async function writeLastMessageTimes(entries: InboxDeltaEntry[]): Promise<void> {
  const steps = entries.flatMap(createLastMessageSteps);
  if (steps.length > 0) await writeBatch(steps);
}

/** Applies unread counts from pushes. The revision advances only up to the first missing change. */
export async function applyPushCounts(
  counts: PushCount[],
): Promise<{ changed: number; revision: string | null }> {
  const sortedCounts = counts
    .filter(({ inboxRevision }) => REVISION.test(inboxRevision))
    .map((count) => ({ ...count, countRevision: BigInt(count.inboxRevision) }))
    .sort((a, b) => Number(a.countRevision - b.countRevision));
  let changed = 0;
  let revision: string | null = null;
  await writeTransaction(async (transaction) => {
    // The transaction may run again.
    changed = 0;
    revision = null;
    const row = await readState(transaction);
    if (!row?.hasBaseline) return;
    const updatableChats = await transaction.getAll<{ conversationId: string }>(
      `SELECT conversationId FROM local_conversations AS chat
        WHERE conversationId IN ${JSON_LIST} AND NOT ${unsentReadMarkCondition('chat.conversationId')}`,
      [JSON.stringify(sortedCounts.map(({ conversationId }) => conversationId))],
    );
    let reachedRevision = BigInt(row.revision);
    let isContiguous = true;
    for (const { countRevision, conversationId, unreadCount } of sortedCounts) {
      if (countRevision <= reachedRevision) continue;
      const isUpdatable = updatableChats.some((chat) => chat.conversationId === conversationId);
      if (isUpdatable) {
        await transaction.run(
          `UPDATE local_conversations SET unreadCount = ?,
            hasUnreadMention = CASE WHEN ? = 0 THEN 0 ELSE hasUnreadMention END WHERE conversationId = ?`,
          [unreadCount, unreadCount, conversationId],
        );
        changed += 1;
      }
      isContiguous &&= isUpdatable && countRevision === reachedRevision + BigInt(1);
      if (isContiguous) reachedRevision = countRevision;
    }
    revision = String(reachedRevision);
    if (revision !== row.revision) await writeState(transaction, revision, row.needsFullSync === 1);
  });
  return { changed, revision };
}

/** Shows the text of a push in the list until its message arrives. Returns how many chats changed. */
export async function applyPushPreviews(previews: PushPreview[]): Promise<number> {
  const usablePreviews = previews.filter(({ text, sentAt }) => text && !Number.isNaN(Date.parse(sentAt)));
  if (usablePreviews.length === 0) return 0;
  const results = await writeBatch(
    usablePreviews.map(({ conversationId, text, senderId, sentAt }) => {
      const time = Date.parse(sentAt);
      // The server may give a message a slightly later time than its push.
      const latest = new Date(time + PREVIEW_TOLERANCE_MS).toISOString();
      const preview = previewOf(stripMarkup(text));
      return [
        `UPDATE local_conversations SET lastPreviewText = ?, lastMessageSenderId = ?, lastPreviewStatus = 'decoded',
          lastPreviewKind = NULL, lastPreviewCallerId = NULL, lastPreviewCallOutcome = NULL,
          lastMessageAt = MAX(COALESCE(lastMessageAt, ''), ?)
          WHERE conversationId = ? AND (lastMessageAt IS NULL OR lastMessageAt <= ?)`,
        [preview, senderId ?? null, new Date(time).toISOString(), conversationId, latest],
      ];
    }),
  );
  return (results ?? []).reduce((changed, { changes }) => changed + changes, 0);
}

/** Returns the chats whose newest message is not on the device. */
export async function listConversationsBehind(entries: InboxDeltaEntry[]): Promise<Set<string>> {
  const behind = new Set<string>();
  const withMessages = entries.filter(({ lastMessageSequence }) => lastMessageSequence);
  if (withMessages.length === 0) return behind;
  const db = await getLocalDb();
  for (const { conversationId, lastMessageSequence } of withMessages) {
    const stored = await db.getFirst(
      'SELECT 1 FROM local_messages WHERE conversationId = ? AND sequence = ? LIMIT 1',
      [conversationId, lastMessageSequence],
    );
    if (!stored) behind.add(conversationId);
  }
  return behind;
}

/** Returns chats whose messages were not stored because the app, or a tab, was closed during a sync. */
export async function listInterruptedChats(limit: number): Promise<string[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ conversationId: string }>(
    `SELECT conversationId FROM chats_to_ingest JOIN local_conversations USING (conversationId)
      ORDER BY lastMessageAt DESC LIMIT ?`,
    [limit],
  );
  return rows.map(({ conversationId }) => conversationId);
}

export async function markIngested(conversationId: string): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM chats_to_ingest WHERE conversationId = ?', [conversationId]);
}

/**
 * Returns the chats whose last message is missing or still encrypted, because the app was closed during a
 * sync.
 */
export async function listChatsMissingLastMessage(limit: number): Promise<string[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ conversationId: string }>(
    `SELECT chat.conversationId FROM local_conversations chat
      LEFT JOIN local_messages message
        ON message.conversationId = chat.conversationId AND message.sequence = chat.lastMessageSequence
      LEFT JOIN local_message_views view ON view.messageId = message.messageId
      WHERE chat.lastMessageSequence IS NOT NULL AND view.messageId IS NULL AND message.deletedAt IS NULL
      ORDER BY chat.lastMessageAt DESC LIMIT ?`,
    [limit],
  );
  return rows.map(({ conversationId }) => conversationId);
}
