import { getPublicProfile } from '@/api/users-api';
import { onAccountScopeChange } from '@/core/account-scope';
import { serverNow } from '@/core/clock';
import { createAccountGuard } from '@/core/current-account';
import { runInboxSync } from '@/messaging/inbox-sync';
import { notificationTexts } from '@/model/message-content';
import { getDisplayName } from '@/model/people';
import { isSilenced, type NotificationRules } from '@/model/quiet-time';
import { spaceIdOf } from '@/model/spaces';
import { runsTimersInBackground } from '@/platform/app-state';
import {
  dismissNotificationsForMessages,
  hasPresentedNotificationForMessage,
  notifyNewMessage,
} from '@/session/notifications';
import { isBackgroundConnection } from '@/session/realtime';
import { getLocalConversation } from '@/storage/conversations';
import { getMessageByDiscussionConversationId } from '@/storage/messages';
import { listLocalSpaces } from '@/storage/spaces';
import type { LocalConversationRecord, LocalMessageRecord } from '@/storage/types';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { isAppInView, isChatInView } from '../reading/visibility';
import { parseSystemNoticePayload } from '../timeline/rows';

const log = createDevLogger('message-store');

export interface MessageNotificationContent {
  title: string;
  body: string;
  avatarUrl: string | null;
  senderId: string;
  senderName: string;
  /** Null outside groups. */
  groupTitle: string | null;
  conversationType: 'GROUP' | 'DIRECT';
}

/** Returns the content of a new message's notification, or null if its sender has no known name. */
export async function resolveNotificationContent(
  conversationId: string,
  senderId: string,
  text: string,
): Promise<MessageNotificationContent | null> {
  const conversation = await getLocalConversation(conversationId);
  if (!conversation) return null;
  const isGroup = conversation.type === 'group';
  const isChannel = isGroup && conversation.isChannel;
  const contact = useContactsStore.getState().contactsById[senderId];
  const chatTitle = conversation.decryptedTitle || conversation.title;

  let name = isChannel ? chatTitle || 'Канал' : (contact?.displayAlias ?? null);
  let avatarUrl = isChannel ? null : (contact?.avatarUrl ?? null);
  if (!name && conversation.type === 'direct' && conversation.participantId === senderId) {
    name = conversation.participantDisplayName?.trim() || conversation.participantUsername || null;
  }
  if (!isChannel && (!name || !avatarUrl)) {
    // The chat's own data contains most names; the profile only completes it.
    const profile = await getPublicProfile(senderId).catch(() => null);
    name ||= profile && getDisplayName(profile);
    avatarUrl ??= profile?.avatarUrl ?? null;
  }
  if (!name) return null;

  const groupTitle = isGroup ? chatTitle || 'группе' : null;
  const { title, body } = notificationTexts(text);
  return {
    title: title ?? (isGroup && !isChannel ? `${name} пишет в «${groupTitle}»` : name),
    body: body ?? name,
    avatarUrl,
    senderId,
    senderName: name,
    groupTitle,
    conversationType: isGroup ? 'GROUP' : 'DIRECT',
  };
}

async function canNotify({ conversationId, createdAt }: LocalMessageRecord): Promise<boolean> {
  if (useConversationListStore.getState().secretIds.has(conversationId)) return false;
  // If a chat's settings cannot be read, one notification too many is better than none.
  const conversation = await getLocalConversation(conversationId).catch(() => null);
  if (!conversation) return true;
  // Messages sent during quiet hours stay silent, even if they arrive later.
  const isQuiet = (rules: NotificationRules) => isSilenced(rules) || isSilenced(rules, Date.parse(createdAt));
  if (conversation.secret || conversation.archived || isQuiet(conversation)) return false;
  const space = await findSpace(conversation).catch(() => undefined);
  return !space || !isQuiet(space);
}

async function findSpace(conversation: LocalConversationRecord) {
  const isSpaceOfChat = ({ id }: { id: string }) => id === spaceIdOf(conversation);
  // The store is empty in a background task.
  return (
    useSpacesStore.getState().spaces.find(isSpaceOfChat) ?? (await listLocalSpaces()).find(isSpaceOfChat)
  );
}

async function showNotification(
  record: LocalMessageRecord,
  text: string | null,
  checkAccount: () => void,
): Promise<void> {
  const { conversationId, messageId, senderId } = record;
  if (senderId === null && parseSystemNoticePayload(record)?.type === 'CALL') return;
  const content = senderId
    ? await resolveNotificationContent(conversationId, senderId, text ?? '')
    : { title: 'Новое уведомление', body: text || 'Откройте приложение' };
  if (!content || (await hasPresentedNotificationForMessage(conversationId, messageId))) return;
  // Fetching the profile may have taken a while.
  checkAccount();
  if (isChatInView(conversationId)) return;
  await notifyNewMessage({ ...content, conversationId, messageId });
}

const inNotificationOrder = createKeyedQueue();

/** Resolves when all notifications requested for a chat so far are displayed. */
export const waitForNotifications = (conversationId: string) =>
  inNotificationOrder(conversationId, async () => {});

/**
 * Removes the notifications of deleted messages, including those still to be shown: a locked screen displays
 * their text.
 */
export function dismissDeletedNotifications(conversationId: string, messageIds: string[]): void {
  inNotificationOrder(conversationId, () => dismissNotificationsForMessages(messageIds)).catch((error) =>
    log('dismissing notifications failed', { error }),
  );
}

/**
 * Shows a notification for each of these messages of one chat, unless the chat is silenced. This waits for
 * the server and for the sync, which may wait for new messages to be processed, so processing them must never
 * wait for this.
 */
export function notifyOfMessages(
  conversationId: string,
  records: LocalMessageRecord[],
  textOf: (record: LocalMessageRecord) => string | null,
): void {
  if (records.length === 0) return;
  const checkAccount = createAccountGuard();
  const notify = async () => {
    checkAccount();
    // The chat is new, or was deleted here: the sync fetches it.
    const isComment = async () => (await getMessageByDiscussionConversationId(conversationId)) !== null;
    if (!(await getLocalConversation(conversationId)) && !(await isComment())) await runInboxSync('push');
    if (!(await canNotify(records.at(-1)!))) return;
    for (const record of records) {
      await showNotification(record, textOf(record), checkAccount).catch((error) =>
        log('showing a notification failed', { error }),
      );
    }
  };
  inNotificationOrder(conversationId, notify).catch((error) =>
    log('showing notifications failed', { error }),
  );
}

let signedInAt = Date.now();
onAccountScopeChange(() => {
  signedInAt = Date.now();
});
/** Longer than the app takes to notice a dead connection, which is most of a minute. */
const SHORT_GAP_MS = 120_000;

/**
 * Announces the newest message that a chat received while the device was offline: no event reports it any
 * more. Phones that do not stay connected in the background get a push for it.
 */
export function notifyOfMissedMessage(record: LocalMessageRecord, text: string | null): void {
  if (!runsTimersInBackground && !isBackgroundConnection()) return; // web pages always stay connected
  // Messages from before this user opened the app, such as all chats on a new device, are not news.
  const sinceStart = Date.now() - signedInAt;
  // After a longer gap, a returning user sees in the list what they have missed.
  const maxAgeMs = isAppInView() ? Math.min(sinceStart, SHORT_GAP_MS) : sinceStart;
  const age = serverNow() - Date.parse(record.createdAt);
  if (age < maxAgeMs) notifyOfMessages(record.conversationId, [record], () => text);
}
