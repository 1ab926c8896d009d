/** Changes in the chat lists since a device's last request, and the unread totals. */

import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { defineRoutes } from '../core/routes.ts';
import {
  type Chat,
  findMember,
  getHidingDeviceId,
  getInboxRevision,
  getPartnerId,
  isGroup,
  type Member,
} from './chats.ts';
import { describePreferences, hasUnseenReaction } from './chats-details.ts';
import {
  describeMessages,
  limitToSize,
  listSequences,
  loadMessagesBySequence,
  type StoredMessage,
} from './messages-envelopes.ts';

const PAGE_SIZE = 50;
/** Per chat, the response contains all unread messages within these limits. */
const MIN_MESSAGES = 10;
const MAX_MESSAGES = 40;
/** Per chat, but at least one message is always included. */
const MAX_CHAT_BYTES = 200_000;

export const inboxRoutes = defineRoutes((api) => {
  api.get('/inbox/delta', ({ core, account, deviceId, query }) => {
    const current = String(getInboxRevision(core, account.id));
    if (query.since === undefined) return { revision: current, hasMore: false, conversations: [] };
    if (!/^\d{1,15}$/.test(query.since)) throw fail(400, 'bad or missing field: since');
    // 0 stands for the first sync, which does not need the chats that the user has left.
    const since = Number(query.since);
    const changed = core.db.all<Member>(
      `SELECT m.* FROM conversation_members m JOIN conversations c ON c.id = m.conversationId
        WHERE m.userId = ? AND m.inboxRevision > ? AND (? > 0 OR m.leftAt IS NULL)
          AND c.spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)
        ORDER BY m.inboxRevision LIMIT ?`,
      account.id,
      since,
      since,
      getHidingDeviceId(core, deviceId),
      PAGE_SIZE + 1,
    );
    const conversations = describePage(core, changed.slice(0, PAGE_SIZE));
    const hasMore = changed.length > conversations.length;
    return {
      revision: hasMore ? String(changed[conversations.length - 1]!.inboxRevision) : current,
      hasMore,
      conversations,
    };
  });

  api.get('/me/unread-counts', ({ core, account, deviceId }) => {
    const totals = core.db.one(
      `SELECT coalesce(sum(unreadCount) FILTER (WHERE kind <> 'notices'), 0) AS unreadMessagesTotal,
              count(*) FILTER (WHERE kind <> 'notices') AS unreadConversationsTotal,
              coalesce(sum(unreadCount) FILTER (WHERE kind = 'notices'), 0) AS unreadSystemTotal,
              coalesce(sum(unreadCount) FILTER (WHERE kind = 'notices' OR (muted = 0 AND archived = 0)), 0)
                AS badgeCount
         FROM conversation_members JOIN conversations ON id = conversationId
        WHERE userId = ? AND unreadCount > 0 AND leftAt IS NULL AND hidden = 0 AND secret = 0
          AND kind NOT IN ('thread', 'feed')
          AND spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)`,
      account.id,
      getHidingDeviceId(core, deviceId),
    );
    return totals as object;
  });
});

/** Describes as many of the chats as fit into one response. */
function describePage(core: Core, members: Member[]) {
  const entries: object[] = [];
  let remainingBytes = core.switches.pageBytes;
  for (const member of members) {
    const newest = limitToSize(core, listNewest(core, member), MAX_CHAT_BYTES);
    // A message too large for any page is sent when the client requests it.
    const isTooLong = newest.bytes > core.switches.pageBytes;
    if (!isTooLong) remainingBytes -= newest.bytes;
    if (remainingBytes < 0) break;
    entries.push(describeEntry(core, member, isTooLong ? [] : newest.sequences));
  }
  return entries;
}

function listNewest(core: Core, { conversationId, visibleAfter, unreadCount, leftAt }: Member) {
  if (leftAt) return [];
  return listSequences(
    core,
    'conversationId = ? AND sequence > ? ORDER BY sequence DESC LIMIT ?',
    conversationId,
    visibleAfter,
    Math.max(MIN_MESSAGES, Math.min(unreadCount, MAX_MESSAGES)),
  );
}

function describeEntry(core: Core, member: Member, newest: number[]) {
  const chat = core.db.one<Chat>('SELECT * FROM conversations WHERE id = ?', member.conversationId)!;
  const state = {
    conversationId: chat.id,
    ...describePreferences(member),
    // A hidden chat is in no list, but clients would keep showing it in the folder that these fields name.
    ...(member.hidden ? { archived: false, secret: false } : {}),
    spaceId: chat.spaceId === LEGACY_SPACE_ID ? null : chat.spaceId,
    ...(isGroup(chat)
      ? {
          metadataVersion: chat.metadataVersion,
          groupStateVersion: chat.groupStateVersion,
          myRole: member.role,
        }
      : {}),
  };
  if (member.leftAt || chat.deletedAt) {
    return { ...state, removed: true, lastMessageAt: null, lastMessageSequence: null, messages: [] };
  }
  const last = core.db.one<Pick<StoredMessage, 'sequence' | 'createdAt'>>(
    'SELECT sequence, createdAt FROM messages WHERE conversationId = ? AND sequence > ? ORDER BY sequence DESC LIMIT 1',
    chat.id,
    member.visibleAfter,
  );
  return {
    ...state,
    ...(member.hidden ? { hidden: true } : {}),
    hasUnreadReaction: hasUnseenReaction(core, member.userId, chat.id),
    autoDeleteSeconds: chat.autoDeleteSeconds,
    lastMessageAt: last?.createdAt ?? null,
    lastMessageSequence: last ? String(last.sequence) : null,
    ...describePeerRead(core, chat, member.userId),
    messages: describeMessages(core, { chat, ...member }, loadMessagesBySequence(core, newest)),
  };
}

function describePeerRead(core: Core, chat: Chat, userId: string) {
  const partnerId = chat.kind === 'direct' && getPartnerId(chat, userId);
  const partner = partnerId && findMember(core, chat.id, partnerId);
  if (!partner || partner.lastReadSequence === null) return {};
  return {
    peerRead: { userId: partner.userId, sequence: String(partner.lastReadSequence), readAt: partner.readAt },
  };
}
