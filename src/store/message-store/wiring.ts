import { onChatKeysChanged, resetKeyRequestDelays } from '@/crypto/chat-keys';
import { contextOfRecord } from '@/messaging/chat-context';
import {
  onInboxApplied,
  runInboxSync,
  setInboxMessagesIngester,
  setInboxTailFetcher,
  setNewestMessagesPreviewer,
  setPeerReadsApplier,
} from '@/messaging/inbox-sync';
import {
  flushPendingOperations,
  onQueuedChangeRejected,
  setChangeRebaser,
} from '@/messaging/pending-operations';
import { sendReadMarks } from '@/messaging/read-marks';
import type { NewMessageEvent } from '@/model/server-events';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { closedTabChannel } from '@/platform/closed-tabs';
import { dismissNotificationsForConversation } from '@/session/notifications';
import { setMessageEventHandlers } from '@/session/realtime-events';
import { getLocalConversation, listChatsAwaitingKey } from '@/storage/conversations';
import { onLocalMessagesChanged } from '@/storage/messages';
import { useAuthStore } from '@/store/auth-store';
import { useConnectionStore } from '@/store/connection-store';
import { onChatsRemoved, useConversationListStore } from '@/store/conversation-list-store';
import { createDevLogger } from '@/tools/dev-logger';
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { changesAutoDeleteTime, resyncActiveConversation, syncMessageChanges } from './arriving/change-feed';
import {
  handleConversationCleared,
  handleIncomingDeleted,
  handleIncomingEdited,
  handleReactionChanged,
} from './arriving/incoming-changes';
import { ingestInboxMessages, previewInboxMessages } from './arriving/ingest';
import { handleIncomingNew } from './arriving/new-messages';
import { refreshOutdatedChats, resumeWorkOfClosedTabs, subscribeToOtherTabs } from './arriving/other-tabs';
import { replayAfterPages } from './arriving/pages-in-flight';
import { resumeFileEdits } from './changing/file-edits';
import { rebaseChange } from './changing/rebase-changes';
import { showServerVersion } from './changing/rejected-changes';
import { applyDiscussionChanged } from './discussions';
import { showLocalNewMessages } from './history/catch-up';
import { preloadChatsWithUnsent } from './opening/open';
import { startSnapshotUpdates } from './opening/snapshot-refresh';
import { fetchConversationPreview, resetPreviewToLatestLocal } from './previews';
import {
  applyPeerReadCursors,
  handleConversationReadUpdated,
  handleIncomingAck,
  loadReadCursors,
} from './reading/read';
import {
  handleUnreadCountChanged,
  refreshUnreadTotals,
  subscribeToUnmutedChats,
} from './reading/unread-counts';
import { isAppInView } from './reading/visibility';
import { watchUploads } from './sending/attachments';
import { flushPendingOutgoing } from './sending/outbox';
import { deleteRecalledMessages, discardAllPending } from './sending/send';
import { messageState } from './state';
import { subscribeToStoredMessages } from './timeline/refresh-rows';
import { redecodeAwaitingKey } from './timeline/timelines';

const log = createDevLogger('message-store');

/** The connection may take a while to return after a pause; each attempt costs one request at most. */
const FOREGROUND_RESYNCS_MS = [300, 2000, 6000];

/**
 * How long the open chat waits for the sync while another window has the focus. The sync may have many other
 * chats to fetch first.
 */
const SYNC_WAIT_MS = 3000;

/** On every reconnection, each of these chats may request its key from the server. */
const MAX_REDECODED_CHATS = 20;
const MAX_CONCURRENT_CHATS = 3;

/** Connects the store with everything that reports messages to it. Called once per process. */
export function wireMessageStore(): void {
  subscribeToStoredMessages();
  startSnapshotUpdates();
  watchUploads();
  onChatKeysChanged(redecode);
  setChangeRebaser(rebaseChange);
  onQueuedChangeRejected(showServerVersion);
  setNewestMessagesPreviewer(previewInboxMessages);
  setInboxMessagesIngester(ingestInboxMessages);
  setPeerReadsApplier(applyPeerReadCursors);
  setInboxTailFetcher(async (conversationId) => {
    const conversation = await getLocalConversation(conversationId);
    if (conversation) await fetchConversationPreview(contextOfRecord(conversation));
  });
  setMessageEventHandlers({
    onNew: logErrors(handleNewMessage),
    onEdited: logErrors(replayAfterPages(handleIncomingEdited)),
    onDeleted: logErrors(replayAfterPages(handleIncomingDeleted)),
    onAck: handleIncomingAck,
    onReactionChanged: logErrors(replayAfterPages(handleReactionChanged)),
    onDiscussionChanged: logErrors(replayAfterPages(applyDiscussionChanged)),
    onUnreadCountChanged: logErrors(handleUnreadCountChanged),
    onConversationReadUpdated: handleConversationReadUpdated,
    onReconnect: handleReconnect,
  });
  // The user has left a group: their unsent messages would be refused, or sent if they were ever added again.
  onInboxApplied((_changed, removedIds) => {
    for (const id of removedIds) {
      discardAllPending(id).catch((error) =>
        log('discarding unsent messages of a removed chat failed', { error }),
      );
    }
  });
  onChatsRemoved((chatIds) => chatIds.forEach((id) => void dismissNotificationsForConversation(id)));
  // The notifications of a chat are hidden together with it, whether here or on another device.
  useConversationListStore.subscribe(({ secretIds }, { secretIds: before }) => {
    for (const id of secretIds) if (!before.has(id)) void dismissNotificationsForConversation(id);
  });
  useConversationListStore.subscribe(({ isLoadingInitial }, before) => {
    if (isLoadingInitial || !before.isLoadingInitial) return; // the list itself comes first
    preloadChatsWithUnsent().catch((error) => log('loading unsent messages for the list failed', { error }));
  });
  onLocalMessagesChanged((change) => {
    if (!change.conversationIds) return;
    deleteRecalledMessages(change.conversationIds).catch((error) =>
      log('deleting a recalled message failed', { error }),
    );
    if (!change.areCleared) return;
    for (const conversationId of change.conversationIds) {
      handleConversationCleared(conversationId);
      void dismissNotificationsForConversation(conversationId);
      resetPreviewToLatestLocal(conversationId).catch((error) =>
        log('resetting a preview failed', { error }),
      );
    }
  });
  onAppStateChange((appState) => {
    if (appState === 'active') refreshOnForeground();
  });
  subscribeToOtherTabs();
  subscribeToUnmutedChats();
  closedTabChannel.listen(() => {
    if (useAuthStore.getState().status === 'authenticated') flushAllPending();
  });
  useConnectionStore.subscribe(({ isOnline }, previous) => {
    if (!isOnline || previous.isOnline || useAuthStore.getState().status !== 'authenticated') return;
    flushAllPending();
    redecodeAfterReconnect();
  });
}

const logErrors =
  <Event>(handle: (event: Event) => Promise<void>) =>
  (event: Event): void =>
    void handle(event).catch((error) => log('handling an event failed', { error }));

async function handleNewMessage(event: NewMessageEvent): Promise<void> {
  await handleIncomingNew(event);
  // The new time also applies to older messages, which no event reports.
  if (changesAutoDeleteTime(event.message))
    await syncMessageChanges(event.conversationId, { hasNewestPage: false });
}

function redecode(conversationId: string | null): void {
  // The rows stay unreadable until a key arrives.
  if (conversationId) redecodeAwaitingKey(conversationId).catch(() => {});
}

/** Decrypts what was unreadable: messages in the open chat, and the last ones of other chats in the list. */
function redecodeAfterReconnect(): void {
  resetKeyRequestDelays();
  redecode(messageState.getState().activeConversationId);
  listChatsAwaitingKey(MAX_REDECODED_CHATS)
    .then((ids) => forEachConcurrent(ids, MAX_CONCURRENT_CHATS, redecodeAwaitingKey))
    // Opening them tries again.
    .catch((error) => log('decrypting last messages for the list failed', { error }));
}

function resyncActive(): void {
  const context = messageState.getState().activeConversationMeta;
  if (context) void resyncActiveConversation(context);
}

function handleReconnect(): void {
  const { activeConversationId } = messageState.getState();
  if (activeConversationId) void loadReadCursors(activeConversationId);
  refreshUnreadTotals();
  // Out of view, the sync comes first: it notifies the user only of messages that are not stored yet.
  if (isAppInView()) resyncActive();
  else {
    void runInboxSync('push').finally(resyncActive);
    if (getAppState() === 'active') setTimeout(resyncActive, SYNC_WAIT_MS);
  }
  redecodeAfterReconnect();
  flushAllPending();
}

function flushAllPending(): void {
  void flushPendingOutgoing();
  void flushPendingOperations();
  void sendReadMarks();
  resumeFileEdits().catch((error) => log('resuming edits with files failed', { error }));
  resumeWorkOfClosedTabs().catch((error) => log('resuming messages of closed tabs failed', { error }));
}

/** Updates the open chat when the app returns to the foreground. */
function refreshOnForeground(): void {
  refreshOutdatedChats();
  const { activeConversationId } = messageState.getState();
  if (activeConversationId) void showLocalNewMessages(activeConversationId, { wasAway: true });
  for (const delay of FOREGROUND_RESYNCS_MS) {
    setTimeout(() => {
      if (getAppState() === 'active') resyncActive();
    }, delay);
  }
}
