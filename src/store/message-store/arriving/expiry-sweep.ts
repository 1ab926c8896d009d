import { isServerTimeKnown, serverNow } from '@/core/clock';
import { contextOfRecord } from '@/messaging/chat-context';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { dismissNotificationsWhere } from '@/session/notifications';
import { getLocalConversations } from '@/storage/conversations';
import { deletePrematurelyExpired, expireLocalMessages, listChatsShowingExpired } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { scheduleListRepaint } from '../preview-fields';
import { refreshConversationPreview, resetPreviewToLatestLocal } from '../previews';

const log = createDevLogger('expiry-sweep');

const SWEEP_INTERVAL_MS = 60_000;

/** Turns expired messages into tombstones: in the database, in open chats and in the chat list. */
export async function purgeExpiredLocalMessages(): Promise<void> {
  const now = new Date(serverNow()).toISOString(); // device clocks may be hours off
  const expired = await expireLocalMessages(now);
  for (const { conversationId } of expired) scheduleListRepaint(conversationId);
  // Notifications show their text on a locked screen. Another tab may have expired the messages, and cannot
  // dismiss the notifications of this one.
  await dismissNotificationsWhere(({ deletedAt }) => deletedAt !== null);
  // Includes those that an earlier sweep has left because the app closed.
  for (const conversationId of await listChatsShowingExpired())
    await resetPreviewToLatestLocal(conversationId);
}

/**
 * Restores messages that expired too early: until the server's time is known, a sweep uses the device's
 * clock, which may be fast.
 */
export async function restorePrematurelyExpired(): Promise<void> {
  if (!isServerTimeKnown()) return;
  // A margin: server time is only accurate to the second.
  const soon = new Date(serverNow() + SWEEP_INTERVAL_MS).toISOString();
  const conversationIds = await deletePrematurelyExpired(soon);
  if (conversationIds.length === 0) return;
  const chats = await getLocalConversations(conversationIds);
  for (const chat of chats) await refreshConversationPreview(contextOfRecord(chat));
}

/**
 * Sweeps now, every minute and whenever the app returns to the foreground. Returns a function that stops it.
 */
export function startAutoDeleteSweep(): () => void {
  const sweep = () => {
    // The next sweep finds what this one missed.
    purgeExpiredLocalMessages().catch((error) => log('sweep failed', { error }));
  };
  sweep();
  const timer = setInterval(() => {
    sweep();
    // Not at startup, where it would delay the first chat.
    restorePrematurelyExpired().catch((error) =>
      log('restoring messages that expired too early failed', { error }),
    );
  }, SWEEP_INTERVAL_MS);
  const removeListener = onAppStateChange(() => {
    if (getAppState() === 'active') sweep();
  });
  return () => {
    clearInterval(timer);
    removeListener();
  };
}
