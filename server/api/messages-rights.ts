/** Who may write where. Errors carry the codes that clients know. */
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import type { Core } from '../core/core.ts';
import { fail, isPermitted } from '../core/errors.ts';
import { type ChatAccess, findChatAccess, isOwnerOrAdmin } from './chat-access.ts';
import { type Chat, findMember, getPartnerId } from './chats.ts';
import { assertCanReach, assertCanUseSpace } from './parental-rules.ts';
import { getReadiness, hasBlocked, isAllowedByPrivacy, readPeople } from './people-summaries.ts';

/**
 * Throws if a ban, a block or parental control forbids anything that other users will see. Users who cannot
 * write in the chat may still react or pin.
 */
export function assertCanInteract(core: Core, chatAccess: ChatAccess) {
  assertNotBlocked(core, chatAccess);
  const { chat, userId } = chatAccess;
  const partnerId = chat.kind === 'direct' && getPartnerId(chat, userId);
  if (partnerId) assertCanReach(core, userId, partnerId, chat.spaceId);
  else assertCanUseSpace(core, userId, chat);
}

function assertNotBlocked(core: Core, { chat, userId, isBanned }: ChatAccess) {
  if (isBanned) throw fail(403, 'CONVERSATION_BANNED');
  const partnerId = chat.kind === 'direct' && getPartnerId(chat, userId);
  if (!partnerId) return;
  if (hasBlocked(core, userId, partnerId)) throw fail(403, 'YOU_BLOCKED_USER');
  if (hasBlocked(core, partnerId, userId)) throw fail(403, 'PRIVACY_MESSAGES_RESTRICTED');
}

/** With `isDryRun`, a child's guardians are not asked for approval. */
export function assertCanWrite(
  core: Core,
  chatAccess: ChatAccess,
  threadId?: string | null,
  { isDryRun = false }: { isDryRun?: boolean } = {},
) {
  assertNotBlocked(core, chatAccess);
  const { chat, userId } = chatAccess;
  if (chat.kind === 'notices') throw fail(403, 'this chat is read-only');
  if (chat.kind === 'thread') assertThreadOpen(core, chat);
  if (chat.kind === 'channel' && !isOwnerOrAdmin(chatAccess, 'post_messages')) {
    throw fail(403, 'only the owner and administrators can post here');
  }
  if (threadId) assertTopicOpen(core, chatAccess, threadId);
  const partnerId = chat.kind === 'direct' && getPartnerId(chat, userId);
  if (partnerId) assertCanWriteTo(core, chatAccess, partnerId, isDryRun);
  else assertCanUseSpace(core, userId, chat);
}

export function canWrite(core: Core, conversationId: string, userId: string) {
  const chatAccess = findChatAccess(core, conversationId, userId);
  return !!chatAccess && isPermitted(() => assertCanWrite(core, chatAccess, null, { isDryRun: true }));
}

/** Comments close when their post is deleted: no one would find what is written there. */
function assertThreadOpen(core: Core, { parentMessageId }: Chat) {
  const isPostAvailable = core.db.one(
    'SELECT 1 FROM messages WHERE id = ? AND deletedAt IS NULL',
    parentMessageId,
  );
  if (!isPostAvailable) throw fail(404, 'no such chat');
}

function assertTopicOpen(core: Core, chatAccess: ChatAccess, topicId: string) {
  const topic = core.db.one<{ createdBy: string; closedAt: string | null }>(
    'SELECT createdBy, closedAt FROM topics WHERE id = ? AND conversationId = ?',
    topicId,
    chatAccess.chat.id,
  );
  if (topic?.closedAt && topic.createdBy !== chatAccess.userId && !isOwnerOrAdmin(chatAccess)) {
    throw fail(403, 'TOPIC_CLOSED');
  }
}

function assertCanWriteTo(core: Core, { chat, userId }: ChatAccess, partnerId: string, isDryRun: boolean) {
  const [partner] = readPeople(core, userId, [partnerId]);
  if (!partner) throw fail(404, 'no such person');
  // A user who received a message may reply, so the privacy rule applies only to the first message.
  if (!isAllowedByPrivacy(partner, userId, 'messages') && !hasMessages(core, chat.id)) {
    throw fail(403, 'PRIVACY_MESSAGES_RESTRICTED');
  }
  assertCanReach(core, userId, partnerId, chat.spaceId, { isDryRun });
  if (partner.isBot) assertBotAvailable(core, partnerId, chat.spaceId);
  const { messagingReady, readinessReason } = getReadiness(partner);
  // After the other user left the space, no one would read the message. The two can still write to each other
  // in the global space.
  const hasLeft = !!findMember(core, chat.id, partnerId)?.leftAt;
  if (!messagingReady || hasLeft) {
    throw fail(403, 'this person cannot receive messages yet', {
      errorCode: 'RECIPIENT_NOT_READY',
      reason: messagingReady ? 'LEFT_SPACE' : readinessReason,
    });
  }
}

function hasMessages(core: Core, conversationId: string) {
  return !!core.db.one(
    "SELECT 1 FROM messages WHERE conversationId = ? AND contentKind = 'STANDARD' LIMIT 1",
    conversationId,
  );
}

/** A bot in the global space is available to everyone, others only in their own spaces. */
export function assertBotAvailable(core: Core, botId: string, spaceId: string) {
  const isBotAvailable = core.db.one(
    'SELECT 1 FROM space_members WHERE userId = ? AND spaceId IN (?, ?)',
    botId,
    LEGACY_SPACE_ID,
    spaceId,
  );
  if (!isBotAvailable) throw fail(403, 'BOT_ACCESS_CLOSED');
}
