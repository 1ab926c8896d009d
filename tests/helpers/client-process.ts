/**
 * The process behind app-client.ts: the app without its screens. Every request contains a function, as text,
 * that runs with access to the app's modules.
 */
import * as conversationsApi from '@/api/conversations-api';
import * as groupTopicsApi from '@/api/group-topics-api';
import * as messagesApi from '@/api/messages-api';
import * as spacesApi from '@/api/spaces-api';
import { setDecoyMode } from '@/core/current-account';
import * as fileCache from '@/messaging/attachments/cache';
import { contextOfRecord } from '@/messaging/chat-context';
import { getChatOpenSnapshotKey } from '@/messaging/chat-open-snapshots';
import { runInboxSync } from '@/messaging/inbox-sync';
import { pendingIdOfRow } from '@/model/row-keys';
import * as appState from '@/platform/app-state.node';
import * as network from '@/platform/network.node';
import * as storedFiles from '@/platform/stored-files.node';
import { listLocalSecretConversations } from '@/storage/conversations';
import { saveFeedCache } from '@/storage/feed-cache';
import { getLocalDb } from '@/storage/local-db';
import { deleteMessagesForConversation } from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { afterRun } from '@/store/attachment-transfer-store/engine';
import { useAuthStore } from '@/store/auth-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { useContactsStore } from '@/store/contacts-store';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { useFeedStore } from '@/store/feed-store';
import {
  discardAllPending,
  isOwnReadEcho,
  markConversationReadLocalFirst,
  markConversationReadProgressive,
  useMessageStore,
} from '@/store/message-store';
import { syncMessageChanges } from '@/store/message-store/arriving/change-feed';
import { handleIncomingDeleted, handleIncomingEdited } from '@/store/message-store/arriving/incoming-changes';
import { handleIncomingNew } from '@/store/message-store/arriving/new-messages';
import { moveUploadsToComposer } from '@/store/message-store/sending/attachments';
import * as publish from '@/store/publish-to-feed';
import { useSpacesStore } from '@/store/spaces-store';
import { WAIT_TIMEOUT_MS } from './time-limit.mts';

/**
 * There is no screen here to mark messages as read. Unless `marksAsRead` is false, all messages of the open
 * chat are marked as soon as its end is loaded.
 */
const screen = { marksAsRead: true };
useMessageStore.subscribe(({ activeConversationId: id, byConversation }) => {
  const timeline = id === null ? undefined : byConversation[id];
  if (!id || !screen.marksAsRead || !timeline || timeline.hasMoreNewer) return;
  const newest = timeline.rows.find((row) => row.sequence)?.sequence;
  if (newest && !isOwnReadEcho(id, newest)) markConversationReadLocalFirst(id, newest);
});

const requestHold = {
  heldCount: 0,
  /**
   * Holds back requests that match text like "PATCH http://…" or "GET http://… bytes=0-9" until they are
   * released.
   */
  hold(pattern: RegExp) {
    const { fetch } = globalThis;
    const { promise: released, resolve } = Promise.withResolvers<void>();
    requestHold.release = resolve;
    requestHold.heldCount = 0;
    globalThis.fetch = async (address, init) => {
      const range = new Headers(init?.headers).get('Range') ?? '';
      if (pattern.test(`${init?.method ?? 'GET'} ${address} ${range}`.trim())) {
        requestHold.heldCount++;
        await released;
      }
      return fetch(address, init);
    };
  },
  release: () => {},
};

/** Returns the open chat and its messages. */
function getOpenChat() {
  const { activeConversationMeta: chat, byConversation } = useMessageStore.getState();
  if (!chat) throw new Error('No chat is open');
  const rows = byConversation[chat.conversationId]?.rows ?? [];
  const delivered = rows.filter(({ messageId, isDeleted }) => messageId && !isDeleted);
  return {
    chat,
    delivered,
    own: delivered.filter(({ isOwn, systemNoticeType }) => isOwn && !systemNoticeType),
    unsent: rows.filter(({ messageId }) => !messageId),
  };
}

/** Returns the listed chats that users can write in. */
const listWritableChats = () =>
  useConversationListStore.getState().conversations.filter(({ type }) => type !== 'system');

/** Picks an item by a random number between 0 and 1, early ones more often. */
function pick<T>(list: T[], fraction: number): T {
  if (list.length === 0) throw new Error('The list to pick from is empty');
  return list[Math.floor(fraction * fraction * list.length)]!;
}

/** Available to every function passed to `run`. */
const app = {
  requestHold,
  screen,
  getOpenChat,
  listWritableChats,
  pick,
  appState,
  network,
  conversationsApi,
  groupTopicsApi,
  messagesApi,
  database: getLocalDb,
  listPendingOperations,
  deleteMessagesForConversation,
  saveFeedCache,
  getChatOpenSnapshotKey,
  pendingIdOfRow,
  publish,
  spacesApi,
  spaces: () => useSpacesStore.getState(),
  contacts: () => useContactsStore.getState(),
  blocked: () => useBlockedUsersStore.getState(),
  feed: () => useFeedStore.getState(),
  setDecoyMode,
  transfers: useAttachmentTransferStore,
  afterRun,
  storedFiles,
  fileCache,
  unsentFiles: { moveUploadsToComposer },
  useMessageStore,
  discardAllPending,
  markConversationReadProgressive,
  messageSync: {
    runInboxSync,
    handleIncomingNew,
    handleIncomingEdited,
    handleIncomingDeleted,
    syncMessageChanges,
  },
  session: () => useAuthStore.getState(),
  list: () => useConversationListStore.getState(),
  listArchivedChats,
  listSecretChats: listLocalSecretConversations,
  contextOfRecord,
  messages: () => useMessageStore.getState(),
  async waitUntil<T>(condition: () => T | Promise<T>): Promise<NonNullable<T>> {
    const deadline = Date.now() + WAIT_TIMEOUT_MS;
    for (;;) {
      const result = await condition();
      if (result) return result;
      if (Date.now() > deadline) throw new Error(`Timed out waiting for: ${condition}`);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  },
};

export type AppAccess = typeof app;

export interface ClientRequest {
  id: number;
  source: string;
  argument: unknown;
}

process.on('message', async ({ id, source, argument }: ClientRequest) => {
  try {
    // biome-ignore lint/security/noGlobalEval: the text is a function of the test that started this process
    const task = globalThis.eval(`(${source})`);
    process.send?.({ id, result: await task(app, argument) });
  } catch (error) {
    process.send?.({ id, error: error instanceof Error ? (error.stack ?? error.message) : String(error) });
  }
});
process.on('disconnect', () => process.exit());
// Sent to suspended clients when the shell that started the tests exits. They must survive it to be resumed.
process.on('SIGHUP', () => {});
process.send?.({ id: 0 }); // reports that the client has started
