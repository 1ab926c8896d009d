import { isServerTimeKnown, serverNow } from '@/core/clock';
import { contextOfRecord } from '@/messaging/chat-context';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { dismissNotificationsWhere } from '@/session/notifications';
import { getLocalConversations } from '@/storage/conversations';
import { dropExpiredEarly, expireLocalMessages, writeViews } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { refreshConversationPreview, resetPreviewToLatestLocal } from '../previews';

const log = createDevLogger('expiry-sweep');

const SWEEP_INTERVAL_MS = 60_000;

/** Turns the messages whose time has run out into tombstones: stored, shown and in the chat list. */
export async function purgeExpiredLocalMessages(): Promise<void> {
  const now = new Date(serverNow()).toISOString(); // devices may be hours off
  const expired = await expireLocalMessages(now);
  const emptied = { renderText: null, decodeStatus: 'tombstoned', decodedAt: now } as const;
  await writeViews(expired.map((location) => ({ ...location, ...emptied })));
  for (const conversationId of new Set(expired.map((location) => location.conversationId))) {
    await resetPreviewToLatestLocal(conversationId);
  }
  // Their words stand on a locked screen. Another tab may have emptied them, and cannot reach what this one shows.
  await dismissNotificationsWhere(({ deletedAt }) => deletedAt !== null);
}

/** Before the server has told its time, a sweep goes by the device's clock, which may be ahead. */
export async function bringBackExpiredEarly(): Promise<void> {
  if (!isServerTimeKnown()) return;
  const soon = new Date(serverNow() + SWEEP_INTERVAL_MS).toISOString(); // the server's time is known to the second
  const conversationIds = await dropExpiredEarly(soon);
  if (conversationIds.length === 0) return;
  const chats = await getLocalConversations(conversationIds);
  for (const chat of chats) await refreshConversationPreview(contextOfRecord(chat));
}

/** Sweeps now, every minute and whenever the app comes to the front. Returns the function that stops it. */
export function startAutoDeleteSweep(): () => void {
  const sweep = () => {
    // The next sweep finds what this one missed.
    purgeExpiredLocalMessages().catch((error) => log('sweep failed', { error }));
  };
  sweep();
  const timer = setInterval(() => {
    sweep();
    // Not at the start, which would have the first chat wait.
    bringBackExpiredEarly().catch((error) => log('nothing brought back', { error }));
  }, SWEEP_INTERVAL_MS);
  const removeListener = onAppStateChange(() => {
    if (getAppState() === 'active') sweep();
  });
  return () => {
    clearInterval(timer);
    removeListener();
  };
}
