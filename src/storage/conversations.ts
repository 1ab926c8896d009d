/** The account's chats, their members, and the latest message of each for the chat list. */
import { isSequence } from '@/model/parsers/parser';
import type {
  ConversationDetail,
  ConversationMember,
  PinnedMessage,
  TopicsLayout,
} from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import type { SqlStep, SqlValue } from '@/platform/sql';
import { conversationDetailFromRecord } from './conversation-detail';
import { writeBatch } from './db-queues';
import { type FieldNamesByRule, listFieldsByRule } from './field-types';
import { CHAT_FIELDS } from './fields';
import { getAccountDb, getLocalDb } from './local-db';
import {
  createInsertSteps,
  createRowReader,
  JSON_LIST,
  overwriteColumns,
  overwriteColumnsUnlessNull,
  toFlag,
  toSql,
} from './rows';
import type { ConversationPreview, LocalConversationRecord, MemberProfile } from './types';

const toRecord = createRowReader(CHAT_FIELDS);

/** Modifies the row itself, as `createRowReader` does. */
export function toConversation(row: Record<string, unknown>): LocalConversationRecord {
  // Earlier versions stored whatever the server sent, including values that are not a valid sequence.
  if (!isSequence(row.lastMessageSequence)) row.lastMessageSequence = null;
  return toRecord(row);
}

async function readConversations(clause: string, values?: SqlValue[]): Promise<LocalConversationRecord[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<Record<string, unknown>>(
    `SELECT * FROM local_conversations ${clause}`,
    values,
  );
  return rows.map(toConversation);
}

const NEWEST_FIRST = 'COALESCE(lastMessageAt, updatedAt) DESC, conversationId';

const IS_LISTED = 'archived = 0 AND secret = 0';
const LIST_ORDER = `pinned DESC, ${NEWEST_FIRST}`;
/** More than any screen displays at once. */
const FIRST_CHATS_LIMIT = 30;

export const listLocalConversations = () => readConversations(`WHERE ${IS_LISTED} ORDER BY ${LIST_ORDER}`);
/** Reads only the top of the list in the last open space, which is much faster. */
export const listFirstLocalConversations = () =>
  readConversations(
    `WHERE ${IS_LISTED} AND COALESCE(spaceId, ?1) =
        COALESCE((SELECT activeSpaceId FROM local_ui_state WHERE id = 1), ?1)
      ORDER BY ${LIST_ORDER} LIMIT ?2`,
    [LEGACY_SPACE_ID, FIRST_CHATS_LIMIT],
  );
export const listLocalArchivedConversations = () =>
  readConversations(`WHERE archived = 1 AND secret = 0 ORDER BY ${NEWEST_FIRST}`);
/** Includes archived chats. */
export const listLocalSecretConversations = () =>
  readConversations(`WHERE secret = 1 ORDER BY ${NEWEST_FIRST}`);

/** Returns the archived direct chat with a user, unless it is hidden. */
export async function getArchivedDirectConversation(userId: string): Promise<LocalConversationRecord | null> {
  const [chat = null] = await readConversations(
    `WHERE type = 'direct' AND participantId = ? AND archived = 1 AND secret = 0 ORDER BY ${NEWEST_FIRST} LIMIT 1`,
    [userId],
  );
  return chat;
}

/** In any order, from any list. */
export const getLocalConversations = (conversationIds: string[]) =>
  readConversations(`WHERE conversationId IN ${JSON_LIST}`, [JSON.stringify(conversationIds)]);

const compareStrings = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
const getSortTime = (chat: LocalConversationRecord) => chat.lastMessageAt ?? chat.updatedAt;

/**
 * Returns what `listLocalConversations` would read now, if only these chats have changed since it read
 * `listed`.
 */
export function mergeIntoConversationList(
  listed: LocalConversationRecord[],
  conversationIds: string[],
  changed: LocalConversationRecord[],
): LocalConversationRecord[] {
  const ids = new Set(conversationIds);
  return [
    ...listed.filter(({ conversationId }) => !ids.has(conversationId)),
    ...changed.filter(({ archived, secret }) => !archived && !secret),
  ].sort(
    (a, b) =>
      Number(b.pinned) - Number(a.pinned) ||
      compareStrings(getSortTime(b), getSortTime(a)) ||
      compareStrings(a.conversationId, b.conversationId),
  );
}

export interface ArchivedInSpace {
  spaceId: string | null;
  chats: number;
  /** Chats with unread messages. */
  unread: number;
}

export async function countLocalArchive(): Promise<ArchivedInSpace[]> {
  const db = await getLocalDb();
  return db.getAll<ArchivedInSpace>(
    `SELECT spaceId, COUNT(*) AS chats, SUM(unreadCount > 0) AS unread FROM local_conversations
      WHERE archived = 1 AND secret = 0 GROUP BY spaceId`,
  );
}

/** Lists the chats whose last message waits for its key, newest first. */
export async function listChatsAwaitingKey(limit: number): Promise<string[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ conversationId: string }>(
    `SELECT conversationId FROM local_conversations WHERE lastPreviewStatus = 'missing_session'
      ORDER BY ${NEWEST_FIRST} LIMIT ?`,
    [limit],
  );
  return rows.map(({ conversationId }) => conversationId);
}

/** Includes archived and hidden chats. */
export async function listLocalConversationIds(dbPromise = getLocalDb()): Promise<Set<string>> {
  const db = await dbPromise;
  const rows = await db.getAll<{ conversationId: string }>('SELECT conversationId FROM local_conversations');
  return new Set(rows.map(({ conversationId }) => conversationId));
}

/**
 * Returns the real chats, even behind the decoy PIN. Group members are known only once the group has been
 * opened.
 */
export async function listChatsWith(
  userId: string,
): Promise<Pick<LocalConversationRecord, 'conversationId' | 'type'>[]> {
  const db = await getAccountDb();
  return db.getAll(
    `SELECT conversationId, type FROM local_conversations WHERE participantId = ? OR conversationId IN
       (SELECT conversationId FROM local_conversation_members WHERE userId = ?)`,
    [userId, userId],
  );
}

/** For batches that read a chat together with its messages; `toConversation` converts the row. */
export const selectConversation = (conversationId: string): [sql: string, values: SqlValue[]] => [
  'SELECT * FROM local_conversations WHERE conversationId = ?',
  [conversationId],
];

export async function getLocalConversation(
  conversationId: string,
  dbPromise = getLocalDb(),
): Promise<LocalConversationRecord | null> {
  const db = await dbPromise;
  const row = await db.getFirst<Record<string, unknown>>(...selectConversation(conversationId));
  return row && toConversation(row);
}

export async function getLocalConversationDetail(conversationId: string): Promise<ConversationDetail | null> {
  const record = await getLocalConversation(conversationId);
  if (!record) return null;
  const members = record.type === 'group' ? await listLocalConversationMembers(conversationId) : [];
  return conversationDetailFromRecord(record, members);
}

export async function getLocalConversationDescription(conversationId: string): Promise<string | null> {
  return (await getLocalConversation(conversationId))?.descriptionText ?? null;
}

// Writing

const REPLACED_COLUMNS = listFieldsByRule(CHAT_FIELDS, 'latest', 'server', 'inbox', 'prefs', 'participant');
const INSERTED_COLUMNS = [...listFieldsByRule(CHAT_FIELDS, 'first', 'known', 'merged'), ...REPLACED_COLUMNS];

const newerCondition = (comparison: '>' | '>=') =>
  `excluded.lastMessageSequence IS NOT NULL AND (local_conversations.lastMessageSequence IS NULL OR
    CAST(excluded.lastMessageSequence AS INTEGER) ${comparison} CAST(local_conversations.lastMessageSequence AS INTEGER))`;

/** Keeps the last message on the device unless the same or a newer one arrives. */
const keepUnlessNewer = (column: string) =>
  `CASE WHEN ${newerCondition('>=')} THEN excluded.${column} ELSE ${column} END`;

const MERGE_EXPRESSIONS: Record<FieldNamesByRule<typeof CHAT_FIELDS, 'merged'>, string> = {
  decryptedTitleVersion:
    'CASE WHEN excluded.decryptedTitle IS NULL THEN decryptedTitleVersion ELSE excluded.decryptedTitleVersion END',
  lastMessageSequence: `CASE WHEN ${newerCondition('>')} THEN excluded.lastMessageSequence ELSE lastMessageSequence END`,
  lastMessageSenderId: keepUnlessNewer('lastMessageSenderId'),
  lastPreviewText: keepUnlessNewer('lastPreviewText'),
  lastPreviewStatus: keepUnlessNewer('lastPreviewStatus'),
};
const MERGE_ASSIGNMENTS = [
  overwriteColumnsUnlessNull(listFieldsByRule(CHAT_FIELDS, 'known')),
  ...Object.entries(MERGE_EXPRESSIONS).map(([column, value]) => `${column} = ${value}`),
].join(', ');
export type ServerColumn = FieldNamesByRule<typeof CHAT_FIELDS, 'server' | 'inbox' | 'prefs'>;
export const PREFS_COLUMNS = listFieldsByRule(CHAT_FIELDS, 'prefs');
export const INBOX_COLUMNS = [...listFieldsByRule(CHAT_FIELDS, 'inbox'), ...PREFS_COLUMNS];
export type InboxColumn = (typeof INBOX_COLUMNS)[number];

/** Inserts the chat, or merges it into the stored record. */
export const upsertLocalConversation = (record: LocalConversationRecord) =>
  upsertLocalConversations([record]);

/** Leaves `preservedColumns` of existing chats unchanged. */
export async function upsertLocalConversations(
  records: LocalConversationRecord[],
  preservedColumns: readonly ServerColumn[] = [],
): Promise<void> {
  const db = await getLocalDb();
  for (const step of createConversationSteps(records, preservedColumns)) await db.run(...step);
}

export function createConversationSteps(
  records: LocalConversationRecord[],
  preservedColumns: readonly ServerColumn[] = [],
): SqlStep[] {
  const rows = records.map((record) => INSERTED_COLUMNS.map((column) => toSql(record[column])));
  const replacedColumns = REPLACED_COLUMNS.filter(
    (column) => !preservedColumns.some((name) => name === column),
  );
  const conflictClause = `ON CONFLICT(conversationId) DO UPDATE SET ${overwriteColumns(replacedColumns)}, ${MERGE_ASSIGNMENTS}`;
  return createInsertSteps('local_conversations', INSERTED_COLUMNS, rows, conflictClause);
}

/** Overwrites these fields of an existing chat. */
export async function changeLocalConversation(
  conversationId: string,
  fields: Partial<LocalConversationRecord>,
  dbPromise = getLocalDb(),
): Promise<void> {
  const db = await dbPromise;
  const assignments = Object.keys(fields).map((column) => `${column} = ?`);
  await db.run(`UPDATE local_conversations SET ${assignments.join(', ')} WHERE conversationId = ?`, [
    ...Object.values(fields).map(toSql),
    conversationId,
  ]);
}

/** Moves the last messages forward, never back. The same message again updates its text. */
export async function advancePreviews(previews: ConversationPreview[]): Promise<void> {
  if (previews.length > 0) await writeBatch(previews.map(advancePreviewStep));
}

export function advancePreviewStep(preview: ConversationPreview): SqlStep {
  return [
    `UPDATE local_conversations SET lastMessageAt = ?, lastMessageSequence = ?, lastMessageSenderId = ?,
      lastPreviewText = ?, lastPreviewStatus = ?, lastPreviewKind = ?, lastPreviewCallerId = ?,
      lastPreviewCallOutcome = ?
      WHERE conversationId = ? AND
        (lastMessageSequence IS NULL OR CAST(lastMessageSequence AS INTEGER) <= CAST(? AS INTEGER))`,
    [
      preview.createdAt,
      preview.sequence,
      preview.senderId,
      preview.previewText,
      preview.previewStatus,
      preview.previewKind ?? null,
      preview.previewCallerId ?? null,
      preview.previewCallOutcome ?? null,
      preview.conversationId,
      preview.sequence,
    ],
  ];
}

export const setLocalConversationTopics = (id: string, enabled: boolean, layout: TopicsLayout) =>
  changeLocalConversation(id, { topicsMode: enabled ? layout : '' });
export const setLocalConversationDiscussionsEnabled = (id: string, enabled: boolean) =>
  changeLocalConversation(id, { discussionsEnabled: toFlag(enabled) });
export const setLocalConversationPins = (id: string, entries: PinnedMessage[]) =>
  changeLocalConversation(id, { pinnedMessagesJson: entries.length > 0 ? JSON.stringify(entries) : null });

/** Sets the contents of the hidden folder to exactly these chats. */
export async function setLocalSecretConversations(conversationIds: string[]): Promise<void> {
  const db = await getLocalDb();
  await db.run(`UPDATE local_conversations SET secret = conversationId IN ${JSON_LIST}`, [
    JSON.stringify(conversationIds),
  ]);
}

export async function deleteLocalConversation(conversationId: string): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM local_conversations WHERE conversationId = ?', [conversationId]);
}

export async function deleteLocalConversationsNotIn(conversationIds: string[]): Promise<void> {
  const db = await getLocalDb();
  await db.run(`DELETE FROM local_conversations WHERE conversationId NOT IN ${JSON_LIST}`, [
    JSON.stringify(conversationIds),
  ]);
}

// Members

interface StoredMember extends Omit<ConversationMember, 'user'> {
  userId: string;
  displayName: string | null;
  username: string | null;
  email: string;
  avatar: string | null;
  avatarUrl: string | null;
  isOnline: number;
  lastSeenAt: string | null;
}

const MEMBER_COLUMNS = [
  'conversationId',
  'userId',
  'role',
  'joinedAt',
  'membershipVersion',
  'displayName',
  'username',
  'email',
  'avatar',
  'avatarUrl',
  'isOnline',
  'lastSeenAt',
  'tag',
];

/** In the server's order. */
export async function listLocalConversationMembers(
  conversationId: string,
  dbPromise = getLocalDb(),
): Promise<ConversationMember[]> {
  const db = await dbPromise;
  const rows = await db.getAll<StoredMember>(
    'SELECT * FROM local_conversation_members WHERE conversationId = ? ORDER BY rowid',
    [conversationId],
  );
  return rows.map(({ userId, role, joinedAt, membershipVersion, tag, ...person }) => ({
    userId,
    role,
    joinedAt,
    membershipVersion,
    tag,
    user: {
      id: userId,
      displayName: person.displayName,
      username: person.username,
      email: person.email,
      avatar: person.avatar,
      avatarUrl: person.avatarUrl,
      isOnline: person.isOnline === 1,
      lastSeenAt: person.lastSeenAt,
      messagingReady: true,
      readinessReason: 'READY',
    },
  }));
}

/** By chat id, then by user id. */
export async function listAllConversationMemberProfiles(): Promise<
  Record<string, Record<string, MemberProfile>>
> {
  const db = await getLocalDb();
  const rows = await db.getAll<MemberProfile & { conversationId: string; userId: string }>(
    'SELECT conversationId, userId, displayName, username, email FROM local_conversation_members',
  );
  const profiles: Record<string, Record<string, MemberProfile>> = {};
  for (const { conversationId, userId, ...profile } of rows) {
    profiles[conversationId] ??= {};
    profiles[conversationId][userId] = profile;
  }
  return profiles;
}

/** Updates the names and avatars of these people in every chat they are in. */
export const updateLocalPeople = (people: UserSummary[]): Promise<unknown> =>
  writeBatch(
    people.flatMap(({ id, displayName, username, avatar, avatarUrl }): SqlStep[] => {
      const values = [displayName ?? null, username ?? null, avatar ?? null, avatarUrl ?? null, id];
      return [
        [
          `UPDATE local_conversations SET participantDisplayName = ?, participantUsername = ?, participantAvatar = ?,
            participantAvatarUrl = ? WHERE participantId = ?`,
          values,
        ],
        [
          `UPDATE local_conversation_members SET displayName = ?, username = ?, avatar = ?, avatarUrl = ?
            WHERE userId = ?`,
          values,
        ],
      ];
    }),
  );

/** Replaces the whole list. */
export async function upsertLocalConversationMembers(
  conversationId: string,
  members: ConversationMember[],
): Promise<void> {
  const rows = members.map(({ userId, role, joinedAt, membershipVersion, tag, user }) => [
    conversationId,
    userId,
    role,
    joinedAt,
    membershipVersion ?? 0,
    user.displayName ?? null,
    user.username ?? null,
    user.email ?? '',
    user.avatar ?? null,
    user.avatarUrl ?? null,
    toFlag(user.isOnline),
    user.lastSeenAt ?? null,
    tag ?? null,
  ]);
  await writeBatch([
    ['DELETE FROM local_conversation_members WHERE conversationId = ?', [conversationId]],
    ...createInsertSteps('local_conversation_members', MEMBER_COLUMNS, rows),
  ]);
}
