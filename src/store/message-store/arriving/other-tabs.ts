/**
 * Other tabs write to the same database. Chats that they change are read again here once the user looks at
 * them.
 */
import { perAccountAndMode } from '@/core/account-store';
import { debouncePerAccount } from '@/core/debounce';
import { isBeingSent } from '@/messaging/chat-texts';
import { getAppState } from '@/platform/app-state';
import { getAccountDb, onOtherTabWrites, restoreClosedTabBackups } from '@/storage/local-db';
import { listAllUnsentPendingOutgoing } from '@/storage/messages';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { createDevLogger } from '@/tools/dev-logger';
import { dismissUnusedUploads } from '../sending/attachments';
import { flushPendingOutgoing } from '../sending/outbox';
import { startMissingUploads } from '../sending/send';
import { messageState } from '../state';
import { refreshRows } from '../timeline/refresh-rows';
import { showStoredTail } from '../timeline/stored-tail';
import { timelineOf } from '../timeline/timelines';

const log = createDevLogger('message-store');

const TIMELINE_TABLES = new Set([
  'local_messages',
  'local_message_views',
  'local_message_reactions',
  'local_attachment_reactions',
  'pending_outgoing_messages',
]);

/** Chats that other tabs may have changed since this one read them. */
const getOutdatedChats = perAccountAndMode(() => new Set<string>());

function markAllOutdated(): void {
  for (const id of Object.keys(messageState.getState().byConversation)) getOutdatedChats().add(id);
}

/** Updates a displayed chat from the database. */
export function refreshIfOutdated(conversationId: string): void {
  reloadIfOutdated(conversationId).catch((error) =>
    log('reading a chat again failed', { conversationId, error }),
  );
}

async function reloadIfOutdated(conversationId: string): Promise<void> {
  if (!getOutdatedChats().has(conversationId)) return;
  const timeline = timelineOf(conversationId);
  if (!timeline || timeline.isLoadingInitial || timeline.unreadAnchorPending) return;
  getOutdatedChats().delete(conversationId);
  refreshRows([conversationId]);
  await showStoredTail(conversationId);
}

/** Updates the active chat, and those in which the list shows a message being sent. */
export function refreshOutdatedChats(): void {
  if (getAppState() !== 'active') return;
  const { activeConversationId, byConversation } = messageState.getState();
  for (const [id, { rows }] of Object.entries(byConversation)) {
    if (id === activeConversationId || isBeingSent(rows[0])) refreshIfOutdated(id);
  }
}

const refreshSoon = debouncePerAccount(refreshOutdatedChats);

export function subscribeToOtherTabs(): void {
  onOtherTabWrites((tables) => {
    if (!tables.some((table) => TIMELINE_TABLES.has(table))) return;
    markAllOutdated();
    refreshSoon();
  });
}

/** Continues what closed tabs were still writing, and their uploads. */
export async function resumeWorkOfClosedTabs(): Promise<void> {
  if (await restoreClosedTabBackups()) void flushPendingOutgoing();
  // They may not have reported their last writes.
  markAllOutdated();
  refreshOutdatedChats();
  await useAttachmentTransferStore.getState().hydrate({ force: true });
  startMissingUploads(await listAllUnsentPendingOutgoing(getAccountDb()));
  await dismissUnusedUploads();
}
