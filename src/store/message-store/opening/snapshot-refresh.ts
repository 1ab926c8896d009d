import { perAccountAndMode } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import {
  beginChatOpenSnapshot,
  getChatOpenSnapshotKey,
  hydrateChatOpenSnapshots,
  putChatOpenSnapshot,
  setChatOpenSnapshotsInvalidatedListener,
} from '@/messaging/chat-open-snapshots';
import { isDecoyConversationId } from '@/session/decoy-data';
import { getLocalConversation } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createDevLogger } from '@/tools/dev-logger';
import { readLocalOpenState } from './open-state';

const log = createDevLogger('message-store');

const SNAPSHOT_RECENT_CHATS = 30;
const SNAPSHOT_REFRESH_DELAY_MS = 600;
const SNAPSHOT_REFRESH_PAUSE_MS = 30;

const getRefreshQueue = perAccountAndMode(
  () => ({
    /** Chats whose cached first paint must be renewed. */
    queue: new Set<string>(),
    /** Set until the queue is empty. */
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  (refresh) => {
    refresh.queue.clear();
    clearTimeout(refresh.timer);
  },
);

const snapshotKeyOf = (chat: LocalConversationRecord | null | undefined): string | null =>
  chat?.lastMessageSequence ? `${chat.lastMessageSequence}|${chat.unreadCount}` : null;

/** Returns the key that a chat's snapshot must have to be shown now, or null for a chat without snapshots. */
export const currentSnapshotKey = (conversationId: string): string | null =>
  snapshotKeyOf(
    useConversationListStore
      .getState()
      .conversations.find((conversation) => conversation.conversationId === conversationId),
  );

function listRecentChats() {
  const time = (chat: LocalConversationRecord) => chat.lastMessageAt ?? '';
  return useConversationListStore
    .getState()
    .conversations.filter((chat) => chat.lastMessageSequence && !isDecoyConversationId(chat.conversationId))
    .sort((a, b) => Number(time(a) < time(b)) - Number(time(a) > time(b))) // newest first
    .slice(0, SNAPSHOT_RECENT_CHATS);
}

/** Also processes chats that are queued in the meantime. */
async function refreshQueued(refresh: ReturnType<typeof getRefreshQueue>): Promise<void> {
  await hydrateChatOpenSnapshots();
  for (const conversationId of refresh.queue) {
    refresh.queue.delete(conversationId);
    const chat = listRecentChats().find((recent) => recent.conversationId === conversationId);
    const key = snapshotKeyOf(chat);
    if (!key || getChatOpenSnapshotKey(conversationId) === key) continue;
    try {
      const token = beginChatOpenSnapshot(conversationId);
      const paint = await readLocalOpenState(conversationId, ownUserId());
      await putChatOpenSnapshot(conversationId, key, paint, token);
    } catch (error) {
      log('chat-open snapshot refresh failed', { conversationId, error });
    }
    await new Promise((resolve) => setTimeout(resolve, SNAPSHOT_REFRESH_PAUSE_MS));
  }
  refresh.timer = undefined;
}

function enqueue(conversationIds: string[]): void {
  if (conversationIds.length === 0) return;
  const refresh = getRefreshQueue();
  for (const conversationId of conversationIds) refresh.queue.add(conversationId);
  refresh.timer ??= setTimeout(refreshQueued, SNAPSHOT_REFRESH_DELAY_MS, refresh);
}

/** Keeps the cached first paints of recent chats up to date while the app runs. */
export function startSnapshotUpdates(): void {
  useConversationListStore.subscribe((state, previous) => {
    if (state.conversations === previous.conversations) return;
    if (state.conversations.length === 0) return; // the list itself comes first
    void hydrateChatOpenSnapshots();
    enqueue(
      listRecentChats()
        .filter((chat) => getChatOpenSnapshotKey(chat.conversationId) !== snapshotKeyOf(chat))
        .map((chat) => chat.conversationId),
    );
  });
  setChatOpenSnapshotsInvalidatedListener(enqueue);
}

/**
 * Renews the snapshot of a chat that a push has updated: opening it from the notification then paints
 * immediately.
 */
export async function persistChatOpenSnapshotFromLocal(conversationId: string): Promise<void> {
  const token = beginChatOpenSnapshot(conversationId);
  const conversation = await getLocalConversation(conversationId);
  const userId = ownUserId();
  const key = snapshotKeyOf(conversation);
  if (!key || !userId) return;
  const paint = await readLocalOpenState(conversationId, userId);
  await putChatOpenSnapshot(conversationId, key, paint, token);
}
