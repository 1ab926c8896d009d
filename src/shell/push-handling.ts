import { router } from 'expo-router';
import { openChatScreen } from '@/features/navigation/open-chat';
import { consumePendingInvite } from '@/features/navigation/pending-invite';
import {
  consumePendingPushOpen,
  type PushOpenTarget,
  setPushOpenListener,
} from '@/features/navigation/push-open';
import { runInboxSync } from '@/messaging/inbox-sync';
import {
  addMessagePushListener,
  consumePendingReads,
  consumePendingReplies,
  replyFinished,
} from '@/session/native-push';
import {
  addNotificationReceivedListener,
  addNotificationResponseListener,
  claimNotificationResponse,
  consumeInitialNotificationResponse,
  extractRouteTarget,
  isQuickReplyResponse,
  type NotificationResponse,
  notifyQuickReplyFailed,
} from '@/session/notifications';
import { useConversationListStore } from '@/store/conversation-list-store';
import { markConversationReadFromNotification, useMessageStore } from '@/store/message-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useUnreadStore } from '@/store/unread-store';
import { handleQuickReply, pruneNotificationReplyClaims, sendQuickReply } from '@/tasks/quick-reply';
import { releaseSplash, releaseSplashWhenListReady } from './splash';

/** Opens chats for links and notifications, and handles what was queued while the app was closed. */
export function startPushHandling(): () => void {
  // On every start: an app running without screens, as for music, may get new ones for a notification.
  void openLaunchTarget(consumePendingPushOpen(), openPendingInvite());

  const subscriptions = [
    addNotificationResponseListener(openFromNotification),
    addNotificationReceivedListener(() => void useUnreadStore.getState().refresh('push_received')),
    addMessagePushListener(() => void syncAfterPush()),
    { remove: setPushOpenListener(openPushTarget) },
  ];
  pruneNotificationReplyClaims().catch(() => {});
  void sendQueuedReplies();
  void sendQueuedReads();
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}

export function openPushTarget({ conversationId, messageId }: PushOpenTarget): boolean {
  if (useMessageStore.getState().activeConversationId === conversationId) releaseSplash();
  else openChat(conversationId, messageId);
  return true;
}

function openChat(conversationId: string, messageId: string | undefined) {
  openChatScreen(conversationId, { messageId, fromPush: true }).then(releaseSplash, releaseSplash);
}

/** Returns whether an invite was pending. */
function openPendingInvite(): boolean {
  const invite = consumePendingInvite();
  if (!invite) return false;
  const pathname = invite.kind === 'group' ? '/group-invite' : '/space-invite';
  router.push({ pathname, params: { token: invite.token } });
  return true;
}

/**
 * Opens at most one target: an invite takes precedence over a notification, and a notification over a link.
 */
async function openLaunchTarget(target: PushOpenTarget | null, hasOpenedInvite: boolean) {
  let response: NotificationResponse | null;
  try {
    response = await consumeInitialNotificationResponse();
  } catch {
    releaseSplash();
    return;
  }
  if (response && isQuickReplyResponse(response)) void handleQuickReply(response);
  else if (!hasOpenedInvite) {
    if (response && openFromNotification(response)) return;
    if (target) {
      openPushTarget(target);
      return;
    }
  }
  releaseSplashWhenListReady(() => useSpacesStore.getState().isLoaded, useSpacesStore.subscribe);
}

/** Returns whether the notification opens a chat. */
function openFromNotification(response: NotificationResponse): boolean {
  if (isQuickReplyResponse(response)) {
    void handleQuickReply(response);
    return false;
  }
  const route = extractRouteTarget(response.data);
  if (!route || !claimNotificationResponse(response)) return false;
  useMiniAppStore.getState().minimize(); // it covers the chat, even one that is already open
  openChat(route.conversationId, route.messageId);
  return true;
}

async function syncAfterPush() {
  void useUnreadStore.getState().refresh('push_received');
  const { status } = await runInboxSync('push');
  if (status === 'skipped' || status === 'error') await useConversationListStore.getState().syncFromServer();
}

async function sendQueuedReplies() {
  for (const { replyId, conversationId, text, messageId } of consumePendingReplies()) {
    const reply = { replyId, conversationId, text, replyToMessageId: messageId ?? null };
    const outcome = await sendQuickReply(reply).catch(() => 'failed');
    if (outcome === 'failed') await notifyQuickReplyFailed(conversationId, text);
    replyFinished(replyId); // otherwise the native module would offer it again at every start
  }
}

async function sendQueuedReads() {
  for (const { conversationId, messageId } of consumePendingReads()) {
    if (!messageId) continue;
    try {
      await markConversationReadFromNotification(conversationId, messageId);
      await useUnreadStore.getState().refresh('mark_read_action');
    } catch {
      // The chat stays unread here, too; opening it marks it as read.
    }
  }
}
