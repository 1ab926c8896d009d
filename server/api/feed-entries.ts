/** The entries of a user's feed, and the chats they come from. */

import type { FeedPage, FeedSource } from '../../src/model/types/feed';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { type Chat, findChat, findMember, getHidingDeviceId, getPartnerId } from './chats.ts';
import { canSeePost, type Post } from './feed-audience.ts';
import { describeMessage, limitToSize, loadMessagesBySequence } from './messages-envelopes.ts';
import { summarizePeople } from './people-summaries.ts';

/** SQL conditions: which chats contribute to their members' feeds, and which of their messages. */
const FEED_SOURCES = [
  ["chat.kind = 'channel'", "contentKind = 'STANDARD'"],
  ["chat.kind = 'notices'", 'TRUE'],
  ["chat.kind = 'group'", 'feedAt IS NOT NULL'],
  [
    "chat.kind = 'direct' AND EXISTS (SELECT 1 FROM accounts WHERE id IN (createdBy, partnerId) AND isBot)",
    'senderId IN (SELECT id FROM accounts WHERE isBot)',
  ],
] as const;

interface FeedReader {
  userId: string;
  deviceId: string | null;
  mutedChatIds: string[];
}

interface FeedQuery {
  /** All spaces if omitted. */
  spaceId?: string;
  before: number;
  limit: number;
}

export function readFeed(core: Core, reader: FeedReader, query: FeedQuery): FeedPage {
  // One more entry than requested shows whether there is another page.
  const queryWithExtra = { ...query, limit: query.limit + 1 };
  const entries = [
    ...readPosts(core, reader, queryWithExtra),
    ...readSharedMessages(core, reader, queryWithExtra),
  ].sort((a, b) => b.sequence - a.sequence);
  const { sequences } = limitToSize(
    core,
    entries.slice(0, query.limit).map(({ sequence }) => sequence),
  );
  const hasMore = entries.length > sequences.length;
  const chats = new Map<string, Chat>();
  const messages = loadMessagesBySequence(core, sequences).map((message) => {
    const chat = chats.get(message.conversationId) ?? findChat(core, message.conversationId)!;
    chats.set(chat.id, chat);
    // For posts, this hides the sequence of the previous post, which clients would otherwise look for.
    const visibleAfter =
      chat.kind === 'feed' ? message.sequence : findMember(core, chat.id, reader.userId)!.visibleAfter;
    return describeMessage(core, { chat, userId: reader.userId, visibleAfter }, message);
  });
  const authorIds = messages.map(({ senderId }) => senderId);
  return {
    messages,
    ...describeSources(core, reader.userId, [...chats.values()], authorIds),
    nextCursor: hasMore ? messages.at(-1)!.sequence : null,
    hasMore,
  };
}

function readSharedMessages(
  core: Core,
  { userId, deviceId, mutedChatIds }: FeedReader,
  { spaceId, before, limit }: FeedQuery,
) {
  return FEED_SOURCES.flatMap(([chatCondition, messageCondition]) =>
    core.db.all<{ sequence: number }>(
      `SELECT messages.sequence FROM conversation_members member
         JOIN conversations chat ON chat.id = member.conversationId AND ${chatCondition}
         JOIN messages ON messages.sequence IN
           (SELECT sequence FROM messages
             WHERE conversationId = chat.id AND sequence > member.visibleAfter AND sequence < ?
               AND deletedAt IS NULL AND ${messageCondition}
               AND NOT EXISTS
                 (SELECT 1 FROM blocks
                   WHERE (userId, blockedId) IN (VALUES (member.userId, senderId), (senderId, member.userId)))
             ORDER BY sequence DESC LIMIT ?)
        WHERE member.userId = ? AND member.leftAt IS NULL AND chat.deletedAt IS NULL
          AND chat.id NOT IN (SELECT value FROM json_each(?)) AND chat.spaceId = coalesce(?, chat.spaceId)
          AND chat.spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)
        ORDER BY messages.sequence DESC LIMIT ?`,
      before,
      limit,
      userId,
      JSON.stringify(mutedChatIds),
      spaceId,
      getHidingDeviceId(core, deviceId),
      limit,
    ),
  );
}

/** The query excludes most posts meant for others; `canSeePost` decides on the rest. */
function readPosts(
  core: Core,
  { userId, deviceId, mutedChatIds }: FeedReader,
  { spaceId, before, limit }: FeedQuery,
) {
  const posts: Post[] = [];
  for (let beforeSequence = before; ; ) {
    const batch = core.db.all<Post>(
      `SELECT conversationId, sequence, senderId, feedToContacts, feedSpaceIds FROM messages
         JOIN conversations chat ON chat.id = conversationId
        WHERE feedSpaceIds IS NOT NULL AND sequence < ? AND messages.deletedAt IS NULL AND chat.deletedAt IS NULL
          AND chat.id NOT IN (SELECT value FROM json_each(?))
          AND (? IS NULL OR (feedToContacts AND ?) OR ? IN (SELECT value FROM json_each(feedSpaceIds)))
          AND (senderId = ? OR senderId IN (SELECT ownerId FROM contacts WHERE userId = ?)
            OR EXISTS (SELECT 1 FROM json_each(feedSpaceIds) JOIN space_members ON spaceId = value AND userId = ?))
        ORDER BY sequence DESC LIMIT ?`,
      beforeSequence,
      JSON.stringify(mutedChatIds),
      spaceId,
      spaceId === LEGACY_SPACE_ID,
      spaceId,
      userId,
      userId,
      userId,
      limit,
    );
    posts.push(...batch.filter((post) => canSeePost(core, post, userId, deviceId)));
    if (batch.length < limit || posts.length >= limit) return posts;
    beforeSequence = batch.at(-1)!.sequence;
  }
}

/** Returns the chats among `ids` that may contribute to the user's feed on this device. */
export function findSources(
  core: Core,
  { userId, deviceId }: Pick<FeedReader, 'userId' | 'deviceId'>,
  ids: string[],
) {
  return core.db.all<Chat>(
    `SELECT chat.* FROM json_each(?) JOIN conversations chat ON chat.id = value
      WHERE deletedAt IS NULL AND (chat.kind = 'feed' OR (
        chat.id IN (SELECT conversationId FROM conversation_members WHERE userId = ? AND leftAt IS NULL)
        AND spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)))`,
    JSON.stringify(ids),
    userId,
    getHidingDeviceId(core, deviceId),
  );
}

/** Includes the users that the chats refer to (owners and bots), and those in `otherIds`. */
export function describeSources(core: Core, userId: string, chats: Chat[], otherIds: (string | null)[] = []) {
  const conversations = chats.map((chat) => describeSource(core, userId, chat));
  const userIds = [
    ...otherIds,
    ...conversations.flatMap(({ feedOwnerId, botUserId }) => [feedOwnerId, botUserId]),
  ].filter((id) => id !== null);
  return { conversations, users: [...summarizePeople(core, userId, userIds).values()] };
}

/** Chat types in feed responses. All other kinds are reported as groups. */
const SOURCE_TYPES: Partial<Record<Chat['kind'], FeedSource['type']>> = {
  direct: 'DIRECT',
  notices: 'SYSTEM',
};

function describeSource(core: Core, userId: string, chat: Chat): FeedSource {
  const member = findMember(core, chat.id, userId);
  const isMember = member?.leftAt === null;
  const partnerId = chat.kind === 'direct' ? getPartnerId(chat, userId) : null;
  return {
    id: chat.id,
    type: SOURCE_TYPES[chat.kind] ?? 'GROUP',
    title: chat.title,
    titleCiphertext: chat.titleCiphertext,
    metadataVersion: chat.metadataVersion,
    avatarRef: chat.avatarRef,
    spaceId: chat.spaceId,
    isOpen: chat.isOpen === 1,
    isChannel: chat.kind === 'channel',
    channelUsername: chat.channelUsername,
    discussionsEnabled: chat.discussionsEnabled === 1,
    feedOwnerId: chat.kind === 'feed' ? chat.createdBy : null,
    botUserId: partnerId && findAccount(core, partnerId)?.isBot ? partnerId : null,
    isMember,
    myRole: isMember ? member.role : null,
  };
}
