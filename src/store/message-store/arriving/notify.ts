import { getPublicProfile } from '@/api/users-api';
import { onAccountScopeChange } from '@/core/account-scope';
import { serverNow } from '@/core/clock';
import { accountGuard } from '@/core/this-account';
import { runInboxSync } from '@/messaging/inbox-sync';
import { notificationTexts } from '@/model/message-content';
import { getDisplayName } from '@/model/people';
import { isSilenced, type NotificationRules } from '@/model/quiet-time';
import { spaceIdOf } from '@/model/spaces';
import { runsTimersUnseen } from '@/platform/app-state';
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

/** What the notification of a new message says; null when its sender cannot be named. */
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
  const ownTitle = conversation.decryptedTitle || conversation.title;

  let name = isChannel ? ownTitle || 'Канал' : (contact?.displayAlias ?? null);
  let avatarUrl = isChannel ? null : (contact?.avatarUrl ?? null);
  if (!name && conversation.type === 'direct' && conversation.participantId === senderId) {
    name = conversation.participantDisplayName?.trim() || conversation.participantUsername || null;
  }
  if (!isChannel && (!name || !avatarUrl)) {
    // The chat's own data name most people; the profile only completes them.
    const profile = await getPublicProfile(senderId).catch(() => null);
    name ||= profile && getDisplayName(profile);
    avatarUrl ??= profile?.avatarUrl ?? null;
  }
  if (!name) return null;

  const groupTitle = isGroup ? ownTitle || 'группе' : null;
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

async function mayNotify({ conversationId, createdAt }: LocalMessageRecord): Promise<boolean> {
  if (useConversationListStore.getState().secretIds.has(conversationId)) return false;
  // Where a chat's settings cannot be read, better one notification too many than none.
  const conversation = await getLocalConversation(conversationId).catch(() => null);
  if (!conversation) return true;
  // What came in quiet hours without a line is not told after them, either.
  const isQuiet = (rules: NotificationRules) => isSilenced(rules) || isSilenced(rules, Date.parse(createdAt));
  if (conversation.secret || conversation.archived || isQuiet(conversation)) return false;
  const space = await spaceOf(conversation).catch(() => undefined);
  return !space || !isQuiet(space);
}

async function spaceOf(conversation: LocalConversationRecord) {
  const isIts = ({ id }: { id: string }) => id === spaceIdOf(conversation);
  // In a background task the store is empty.
  return useSpacesStore.getState().spaces.find(isIts) ?? (await listLocalSpaces()).find(isIts);
}

async function notifyAbout(
  record: LocalMessageRecord,
  text: string | null,
  guard: () => void,
): Promise<void> {
  const { conversationId, messageId, senderId } = record;
  if (senderId === null && parseSystemNoticePayload(record)?.type === 'CALL') return;
  const content = senderId
    ? await resolveNotificationContent(conversationId, senderId, text ?? '')
    : { title: 'Новое уведомление', body: text || 'Откройте приложение' };
  if (!content || (await hasPresentedNotificationForMessage(conversationId, messageId))) return;
  // The profile may have taken long to come.
  guard();
  if (isChatInView(conversationId)) return;
  await notifyNewMessage({ ...content, conversationId, messageId });
}

const inNoticeOrder = createKeyedQueue();

/** Ends when the notifications of a chat that were asked for so far are shown. */
export const areNotified = (conversationId: string) => inNoticeOrder(conversationId, async () => {});

/** For messages that are gone: their words stand on a locked screen, too, or are about to. */
export function takeBackNotifications(conversationId: string, messageIds: string[]): void {
  inNoticeOrder(conversationId, () => dismissNotificationsForMessages(messageIds)).catch((error) =>
    log('notifications not taken back', { error }),
  );
}

/**
 * Shows a notification for each of these messages of one chat, unless the chat is to keep silent. It waits for the server,
 * and for the sync, which may wait until new messages are read: so their reading never waits for it.
 */
export function notifyOfMessages(
  conversationId: string,
  records: LocalMessageRecord[],
  textOf: (record: LocalMessageRecord) => string | null,
): void {
  if (records.length === 0) return;
  const guard = accountGuard();
  const notify = async () => {
    guard();
    // The chat is new, or was deleted here: the sync brings it to the device.
    const isComment = async () => (await getMessageByDiscussionConversationId(conversationId)) !== null;
    if (!(await getLocalConversation(conversationId)) && !(await isComment())) await runInboxSync('push');
    if (!(await mayNotify(records.at(-1)!))) return;
    for (const record of records) {
      await notifyAbout(record, textOf(record), guard).catch((error) =>
        log('notification not shown', { error }),
      );
    }
  };
  inNoticeOrder(conversationId, notify).catch((error) => log('notifications not shown', { error }));
}

let signedInAt = Date.now();
onAccountScopeChange(() => {
  signedInAt = Date.now();
});
/** A dead line is noticed after most of a minute. */
const SHORT_GAP_MS = 120_000;

/**
 * The newest message that a chat has got while there was no line: no event tells of it any more. Phones that do not stay
 * connected unseen have a push for it.
 */
export function notifyOfMissed(record: LocalMessageRecord, text: string | null): void {
  if (!runsTimersUnseen && !isBackgroundConnection()) return; // pages always are
  // What waited before this person opened the app, like all chats of a new device, is no news.
  const sinceStart = Date.now() - signedInAt;
  // Whoever comes back to the app after a longer one sees in the list what he has missed.
  const newsMs = isAppInView() ? Math.min(sinceStart, SHORT_GAP_MS) : sinceStart;
  const age = serverNow() - Date.parse(record.createdAt);
  if (age < newsMs) notifyOfMessages(record.conversationId, [record], () => text);
}
