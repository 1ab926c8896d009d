import { createDevLogger } from '@/core/dev-logger';
import { forgetMissedKeys, onChatKeysChanged } from '@/crypto/chat-keys';
import { clearReplyKeyboardCache } from '@/messaging/bot-services';
import { setInboxMessagesIngester, setInboxTailFetcher, setPeerReadsApplier } from '@/messaging/inbox-sync';
import { flushPendingOperations } from '@/messaging/pending-operations';
import { getAppState, onAppStateChange, onWindowFocus } from '@/platform/app-state';
import { setMessageEventHandlers } from '@/session/realtime-events';
import { getLocalConversation } from '@/storage/conversations';
import { useAuthStore } from '@/store/auth-store';
import { useConnectionStore } from '@/store/connection-store';
import { setConversationPreviewRefresher, useConversationListStore } from '@/store/conversation-list-store';
import { watchUploads } from './attachments';
import { contextOf } from './previews';
import { markConversationReadLocalFirst } from './read';
import { keepSnapshotsFresh } from './snapshot-refresh';
import type { GetStore } from './types';

const log = createDevLogger('message-store');

/** After a pause the connection may take a while to come back; each try costs one request at most. */
const FOREGROUND_RESYNCS_MS = [300, 2000, 6000];

/** Connects the store with everything that tells it of messages. Called once, for the life of the process. */
export function wireMessageStore(get: GetStore): void {
  const redecode = (conversationId: string | null) => {
    // The rows stay unreadable until the next sign of a key.
    if (conversationId)
      get()
        .redecodeAwaitingKey(conversationId)
        .catch(() => {});
  };
  const redecodeAfterPause = () => {
    forgetMissedKeys();
    redecode(get().activeConversationId);
  };
  const resyncActive = () => {
    const context = get().activeConversationMeta;
    if (context) void get().resyncActiveConversation(context);
  };

  keepSnapshotsFresh(get);
  onChatKeysChanged(redecode);
  setConversationPreviewRefresher((context) => get().refreshConversationPreview(context));
  setInboxMessagesIngester((conversationId, envelopes, unreadCount) =>
    get().ingestInboxMessages(conversationId, envelopes, unreadCount),
  );
  setPeerReadsApplier((reads) => get().applyPeerReadCursors(reads));
  setInboxTailFetcher(async (conversationId) => {
    const conversation = await getLocalConversation(conversationId);
    if (conversation) await get().refreshConversationPreview(contextOf(conversation));
  });

  const handled = (work: Promise<void>) => void work.catch((error) => log('event not handled', { error }));
  setMessageEventHandlers({
    onNew: (event) => handled(get().handleIncomingNew(event)),
    onEdited: (event) => handled(get().handleIncomingEdited(event)),
    onDeleted: (event) => handled(get().handleIncomingDeleted(event)),
    onAck: (event) => get().handleIncomingAck(event),
    onReactionChanged: (event) => handled(get().handleReactionChanged(event)),
    onDiscussionChanged: (event) => handled(get().applyDiscussionChanged(event)),
    onUnreadCountChanged: (event) => handled(get().handleUnreadCountChanged(event)),
    onConversationReadUpdated: (event) => get().handleConversationReadUpdated(event),
    onReconnect: () => {
      const { activeConversationId } = get();
      if (activeConversationId) void get().loadReadCursors(activeConversationId);
      resyncActive();
      redecodeAfterPause();
      void get().flushPendingOutgoing().then(flushPendingOperations);
    },
  });

  onAppStateChange((appState) => {
    if (appState !== 'active') return;
    const { activeConversationId } = get();
    if (activeConversationId) {
      get()
        .showLocalNewMessages(activeConversationId, true)
        .catch((error) => log('open chat not brought up to date', { error }));
    }
    for (const delay of FOREGROUND_RESYNCS_MS) {
      setTimeout(() => {
        if (getAppState() === 'active') resyncActive();
      }, delay);
    }
  });
  onWindowFocus(() => {
    const { activeConversationAtBottom, activeConversationId, byConversation } = get();
    const timeline = activeConversationId ? byConversation[activeConversationId] : undefined;
    if (!activeConversationId || !activeConversationAtBottom || !timeline || timeline.hasMoreNewer) return;
    const newest = timeline.rows.find((row) => row.sequence !== null && !row.isDeleted);
    if (newest?.sequence) markConversationReadLocalFirst(activeConversationId, newest.sequence);
  });

  useConnectionStore.subscribe(({ isOnline }, previous) => {
    if (!isOnline || previous.isOnline || useAuthStore.getState().status !== 'authenticated') return;
    void get().flushPendingOutgoing();
    redecodeAfterPause();
  });
  useAuthStore.subscribe(({ status }, previous) => {
    if (previous.status !== 'authenticated' || status === 'authenticated') return;
    get().clearAll();
    useConversationListStore.getState().clearAll();
    clearReplyKeyboardCache();
  });
  watchUploads(get);
}
