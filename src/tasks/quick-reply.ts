import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { createSignInCheck } from '@/core/account-scope';
import { contextOfRecord } from '@/messaging/chat-context';
import { plainMarkup } from '@/model/markup';
import { getAppState } from '@/platform/app-state';
import { yieldToRender } from '@/platform/yield-to-render';
import {
  claimNotificationResponse,
  dismissNotificationsForConversation,
  isQuickReplyResponse,
  type NotificationResponse,
  notifyQuickReplyFailed,
  refreshBadgeFromServer,
} from '@/session/notifications';
import { getLocalConversation } from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import {
  getMessageByClientId,
  getMessageById,
  getPendingOutgoingByClientMessageId,
} from '@/storage/messages';
import type { LocalConversationRecord } from '@/storage/types';
import { useAppLockStore } from '@/store/app-lock-store';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { canWriteInTopic, useGroupTopicsStore } from '@/store/group-topics-store';
import { markConversationReadFromNotification, useMessageStore } from '@/store/message-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('quick-reply');

const CLAIM_LIFETIME_MS = 7 * 24 * 60 * 60 * 1000;
/** Delays before each further attempt to send a reply. After the last one, it is left to the outbox. */
const RETRY_DELAYS_MS = [1500, 3000, 5000];

export interface QuickReplyRequest {
  /** Identical for every delivery of one reply. */
  replyId: string;
  conversationId: string;
  text: string;
  replyToMessageId: string | null;
}

/**
 * "queued": the outbox keeps trying. "failed": the user must be notified. "dropped": nothing is sent, and the
 * user is not notified.
 */
export type QuickReplyOutcome = 'sent' | 'queued' | 'failed' | 'dropped';

/** Records that a reply is being handled. Returns false if it was recorded before. */
export async function claimNotificationReply(replyId: string): Promise<boolean> {
  const db = await getAccountDb();
  const { changes } = await db.run(
    `INSERT INTO claimed_notification_replies (replyId, claimedAt) VALUES (?, ?)
      ON CONFLICT(replyId) DO NOTHING`,
    [replyId, new Date().toISOString()],
  );
  return changes > 0;
}

async function isClaimed(replyId: string): Promise<boolean> {
  const db = await getAccountDb();
  const claim = await db.getFirst('SELECT replyId FROM claimed_notification_replies WHERE replyId = ?', [
    replyId,
  ]);
  return claim !== null;
}

export async function pruneNotificationReplyClaims(): Promise<void> {
  const db = await getAccountDb();
  await db.run('DELETE FROM claimed_notification_replies WHERE claimedAt < ?', [
    new Date(Date.now() - CLAIM_LIFETIME_MS).toISOString(),
  ]);
}

/** Derives a UUID for the reply's message, so that after a restart it can be found, or sent again. */
export function deriveMessageId(replyId: string): string {
  const hex = bytesToHex(sha256(utf8ToBytes(`quick-reply|${replyId}`)));
  const variant = ((Number.parseInt(hex.slice(16, 17), 16) & 3) | 8).toString(16);
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `8${hex.slice(13, 16)}`,
    variant + hex.slice(17, 20),
    hex.slice(20, 32),
  ].join('-');
}

const repliesInProgress = new Set<string>();

/** Sends a reply exactly once, however often and through whichever channel it arrives. */
export async function sendQuickReply(request: QuickReplyRequest): Promise<QuickReplyOutcome> {
  const text = plainMarkup(request.text.trim());
  const { replyId, conversationId } = request;
  if (!text || !conversationId || repliesInProgress.has(replyId)) return 'dropped';
  repliesInProgress.add(replyId);
  const isSameSignIn = createSignInCheck();
  try {
    if (!(await claimReply(replyId, conversationId))) return 'dropped';
    await dismissNotificationsForConversation(conversationId);
    return await sendReply({ ...request, text }, isSameSignIn);
  } finally {
    repliesInProgress.delete(replyId);
  }
}

/** Returns false if the reply already has a message, or must never be sent: decoy PIN or no session. */
async function claimReply(replyId: string, conversationId: string): Promise<boolean> {
  const droppedClaim = `dropped:${replyId}`;
  const isNew = await claimNotificationReply(replyId);
  if (!isNew) {
    if ((await isClaimed(droppedClaim)) || (await hasReplyMessage(replyId, conversationId))) return false;
    // Claimed, but without a message: the app was closed before the reply was sent.
  }
  const canSend = !useAppLockStore.getState().decoyMode && useAuthStore.getState().status === 'authenticated';
  if (canSend) return true;
  await claimNotificationReply(droppedClaim); // later deliveries of the reply are dropped as well
  return false;
}

async function hasReplyMessage(replyId: string, conversationId: string): Promise<boolean> {
  const clientMessageId = deriveMessageId(replyId);
  if (await getPendingOutgoingByClientMessageId(clientMessageId)) return true;
  const userId = useAuthStore.getState().user?.id;
  return Boolean(userId && (await getMessageByClientId(conversationId, userId, clientMessageId)));
}

async function findChat(conversationId: string) {
  const local = await getLocalConversation(conversationId);
  if (local) return local;
  await useConversationListStore.getState().syncFromServer();
  return getLocalConversation(conversationId);
}

async function sendReply(
  request: QuickReplyRequest,
  isSameSignIn: () => boolean,
): Promise<QuickReplyOutcome> {
  const { replyId, conversationId, text, replyToMessageId } = request;
  const clientMessageId = deriveMessageId(replyId);
  try {
    const chat = await findChat(conversationId);
    const threadId = chat && (await findReplyThread(chat, replyToMessageId));
    if (!isSameSignIn()) return 'dropped'; // another user has signed in, who did not write it
    if (!chat) return 'failed';
    const options = { clientMessageId, threadId };
    const messages = useMessageStore.getState();
    await messages.sendMessage(contextOfRecord(chat), text, replyToMessageId, null, [], options);

    let pending = await getPendingOutgoingByClientMessageId(clientMessageId);
    for (const delay of RETRY_DELAYS_MS) {
      if (pending?.sendStatus !== 'pending') break;
      // A phone in the background suspends timers: there the next attempt is immediate.
      await yieldToRender(delay);
      await messages.flushPendingOutgoing();
      pending = await getPendingOutgoingByClientMessageId(clientMessageId);
    }
    if (!isSameSignIn()) return 'queued'; // it is or was in the outbox of its author
    if (pending?.sendStatus === 'failed') return 'failed';
    await markReadAfterReply(conversationId, replyToMessageId);
    return pending ? 'queued' : 'sent';
  } catch (error) {
    log('sending a reply failed', { error: String(error) });
    return isSameSignIn() ? 'failed' : 'dropped'; // a user who signed in meanwhile must not see its text
  }
}

/** Sends the messages that are waiting in the outbox. In the foreground, a timer does that. */
export async function sendWaitingMessages(): Promise<void> {
  if (getAppState() === 'active') return;
  await useMessageStore.getState().flushPendingOutgoing({ includesRefused: false });
}

/**
 * Returns the topic of the answered message, or the general one if the user may not write in it. Does not
 * query the server: a phone in the background suspends timers, so nothing would end the wait on a poor
 * connection.
 */
async function findReplyThread(
  chat: LocalConversationRecord,
  messageId: string | null,
): Promise<string | null> {
  const threadId = (messageId && (await getMessageById(messageId))?.threadId) || null;
  const topics = useGroupTopicsStore.getState().byChat[chat.conversationId];
  if (!threadId || !topics || chat.type !== 'group') return threadId;
  const topic = topics.find(({ id }) => id === threadId);
  return topic && canWriteInTopic(chat, topic) ? threadId : null;
}

/** A user who replies has read the chat. Errors here must not affect the reply. */
async function markReadAfterReply(conversationId: string, messageId: string | null): Promise<void> {
  await markConversationReadFromNotification(conversationId, messageId).catch((error) =>
    log('marking a chat read failed', { error: String(error) }),
  );
  await refreshBadgeFromServer('mark_read_action');
}

/** Handles a reply typed into a local notification while the app is running. */
export async function handleQuickReply(response: NotificationResponse): Promise<void> {
  const { conversationId, messageId } = response.data;
  if (!isQuickReplyResponse(response) || typeof conversationId !== 'string' || !conversationId) return;
  if (!claimNotificationResponse(response)) return;
  const text = response.userText!.trim();
  const outcome = await sendQuickReply({
    replyId: `response:${response.notificationId}:${text}`,
    conversationId,
    text,
    replyToMessageId: typeof messageId === 'string' ? messageId : null,
  }).catch((error) => {
    log('handling a reply failed', { error: String(error) });
    return 'failed';
  });
  if (outcome === 'failed') await notifyQuickReplyFailed(conversationId, text);
}
