/**
 * The other side of client.ts: the app below the screens in a process of its own. Every request names a
 * function, as text, that runs with the app's modules at hand.
 */
import { flushCompileCache } from 'node:module';
import * as conversationsApi from '@/api/conversations-api';
import * as messagesApi from '@/api/messages-api';
import * as spacesApi from '@/api/spaces-api';
import { setDecoyMode } from '@/core/this-account';
import * as fileCache from '@/messaging/attachments/cache';
import { runInboxSync } from '@/messaging/inbox-sync';
import * as appState from '@/platform/app-state.node';
import * as network from '@/platform/network.node';
import * as storedFiles from '@/platform/stored-files.node';
import { getLocalDb } from '@/storage/local-db';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useFeedStore } from '@/store/feed-store';
import * as messageStore from '@/store/message-store';
import { syncMessageChanges } from '@/store/message-store/arriving/change-feed';
import { handleIncomingDeleted, handleIncomingEdited } from '@/store/message-store/arriving/incoming-changes';
import { handleIncomingNew } from '@/store/message-store/arriving/new-messages';
import { takeBackFiles } from '@/store/message-store/sending/attachments';
import * as publish from '@/store/publish-to-feed';
import { useSpacesStore } from '@/store/spaces-store';
import type { AppAccess, ClientRequest } from './client.ts';

/** Stands in for the screen, which tells what of the open chat was seen: everything at its end, unless told otherwise. */
const reader = { isLooking: true };
messageStore.useMessageStore.subscribe(({ activeConversationId: id, byConversation }) => {
  const timeline = id === null ? undefined : byConversation[id];
  if (!id || !reader.isLooking || !timeline || timeline.hasMoreNewer) return;
  const newest = timeline.rows.find((row) => row.sequence)?.sequence;
  if (newest && !messageStore.isOwnReadEcho(id, newest))
    messageStore.markConversationReadLocalFirst(id, newest);
});

/** Like a slow one. */
const line: AppAccess['line'] = {
  held: 0,
  hold(which) {
    const { fetch } = globalThis;
    const { promise: released, resolve } = Promise.withResolvers<void>();
    line.release = resolve;
    globalThis.fetch = async (address, init) => {
      const range = new Headers(init?.headers).get('Range') ?? '';
      if (which.test(`${init?.method ?? 'GET'} ${address} ${range}`.trim())) {
        line.held++;
        await released;
      }
      return fetch(address, init);
    };
  },
  release: () => {},
};

const app: AppAccess = {
  load: (module) => import(module),
  line,
  reader,
  appState,
  network,
  conversationsApi,
  messagesApi,
  database: getLocalDb,
  publish,
  spacesApi,
  spaces: () => useSpacesStore.getState(),
  contacts: () => useContactsStore.getState(),
  feed: () => useFeedStore.getState(),
  setDecoyMode,
  transfers: useAttachmentTransferStore,
  storedFiles,
  fileCache,
  unsentFiles: { takeBackFiles },
  messageStore,
  messageSteps: {
    runInboxSync,
    handleIncomingNew,
    handleIncomingEdited,
    handleIncomingDeleted,
    syncMessageChanges,
  },
  session: () => useAuthStore.getState(),
  list: () => useConversationListStore.getState(),
  messages: () => messageStore.useMessageStore.getState(),
  async waitUntil(condition, timeoutMs = 10_000) {
    const deadline = Date.now() + timeoutMs;
    for (;;) {
      const result = await condition();
      if (result) return result;
      if (Date.now() > deadline) throw new Error(`Nothing came of: ${condition}`);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  },
};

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
flushCompileCache(); // a client is killed, never ends
process.send?.({ id: 0 });
