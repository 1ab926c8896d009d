import { isDecoyMode } from '@/core/current-account';
import { withLocalKeysOnly } from '@/crypto/chat-keys';
import { applyPushCounts } from '@/messaging/inbox-state';
import { notifyInboxApplied, runInboxSync } from '@/messaging/inbox-sync';
import type { InboxSyncTaskData, PushCount } from '@/model/types/session';
import { defineBackgroundTask, type TaskData } from '@/platform/background-tasks';
import { inboxSyncFinished, registerInboxSyncTask } from '@/session/native-push';
import { clearNotificationsInDecoyMode } from '@/session/notifications';
import { hydrateSessionForHeadless } from '@/store/auth-store';
import { persistChatOpenSnapshotFromLocal, useMessageStore } from '@/store/message-store';
import { createDevLogger } from '@/tools/dev-logger';
import { type PushedEnvelope, parseCounts, parseEnvelopes, parsePreviews } from './push-content';
import { beginPushLocalWrite } from './push-writes';
import { sendWaitingMessages } from './quick-reply';
import { revealEndToEndNotifications, revealSlimNotifications } from './reveal-notifications';
import { writeSystemLog } from './system-log';
import { prefetchConversationTail } from './tail-prefetch';

const log = createDevLogger('push-task');

export const NATIVE_INBOX_SYNC_TASK = 'brantlow-native-inbox-sync';

/** If storing the messages of a chat takes longer, the chat is refreshed from the server instead. */
const INGEST_TIMEOUT_MS = 8000;

/** Turns a message push into everything the user should see without opening the app. */
export function defineInboxSyncTask() {
  defineBackgroundTask(NATIVE_INBOX_SYNC_TASK, runInboxSyncTask);
  registerInboxSyncTask(NATIVE_INBOX_SYNC_TASK).catch((error) =>
    log('registering the task failed', { error: String(error) }),
  );
}

async function runInboxSyncTask(taskData: TaskData): Promise<void> {
  const data = taskData as unknown as InboxSyncTaskData;
  if (!data.syncId) return;
  const releaseWrite = beginPushLocalWrite();
  writeSystemLog('push-task', 'start');
  try {
    if (!(await hydrateSessionForHeadless())) writeSystemLog('push-task', 'no session');
    else if (!isDecoyMode()) await processPush(data, releaseWrite);
  } catch (error) {
    logFailure('failed', error);
  } finally {
    releaseWrite();
    await clearNotificationsInDecoyMode(listPushedChatIds(data));
    inboxSyncFinished(data.syncId);
  }
}

const listPushedChatIds = ({ previews, envelopes, counts }: InboxSyncTaskData) =>
  [...parsePreviews(previews), ...parseEnvelopes(envelopes), ...parseCounts(counts)].map(
    ({ conversationId }) => conversationId,
  );

function logFailure(event: string, error: unknown) {
  writeSystemLog('push-task', event, { error: error instanceof Error ? error.message : String(error) });
}

async function processPush(data: InboxSyncTaskData, releaseWrite: () => void): Promise<void> {
  const previews = parsePreviews(data.previews);
  const envelopes = parseEnvelopes(data.envelopes);
  const counts = parseCounts(data.counts);
  const fullEnvelopes = envelopes.filter(({ slim }) => !slim);
  const slimEnvelopes = envelopes.filter((envelope) => envelope.slim);

  // Uses only keys that are already on the device: a push leaves no time to fetch any.
  await withLocalKeysOnly(() => revealEndToEndNotifications(fullEnvelopes)).catch((error) =>
    logFailure('reveal failed', error),
  );
  await withLocalKeysOnly(() => revealSlimNotifications(slimEnvelopes)).catch((error) =>
    logFailure('reveal slim failed', error),
  );

  const envelopesByChat = new Map<string, PushedEnvelope[]>();
  for (const envelope of fullEnvelopes) {
    const { conversationId } = envelope;
    envelopesByChat.set(conversationId, [...(envelopesByChat.get(conversationId) ?? []), envelope]);
  }
  const completeChatIds = new Set<string>();
  for (const [conversationId, pushed] of envelopesByChat) {
    if (await ingest(conversationId, pushed)) completeChatIds.add(conversationId);
  }
  const countedRevision = await applyCounts(counts);
  await writeSnapshots(envelopesByChat.keys());
  releaseWrite(); // a chat opened from the notification need not wait for the network

  const areAllComplete = [...envelopesByChat.keys()].every((id) => completeChatIds.has(id));
  // If messages are missing here, the server must be queried whatever the counts say.
  const canTrustCounts = envelopesByChat.size > 0 ? areAllComplete : previews.length === 0;
  const revisionHint = data.hintRevision || (canTrustCounts ? countedRevision : undefined);
  const { status, changed } = await runInboxSync('push', revisionHint, previews);

  const pushedChatIds = new Set([...previews, ...envelopes].map(({ conversationId }) => conversationId));
  // The text of slim messages is still on the server.
  for (const { conversationId } of slimEnvelopes) completeChatIds.delete(conversationId);
  const incompleteChatIds = [...pushedChatIds].filter((id) => !completeChatIds.has(id));
  await Promise.all(incompleteChatIds.map(prefetchConversationTail));
  await writeSnapshots(pushedChatIds);
  await sendWaitingMessages();
  writeSystemLog('push-task', 'finished', { status, changed });
}

/** Stores the pushed messages of a chat. Returns whether its history then continues without a gap. */
async function ingest(conversationId: string, pushed: PushedEnvelope[]): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<'timeout'>((resolve) => {
    timer = setTimeout(() => resolve('timeout'), INGEST_TIMEOUT_MS);
  });
  const ingestion = withLocalKeysOnly(() =>
    useMessageStore.getState().ingestPushedMessages(conversationId, pushed),
  );
  const result = await Promise.race([ingestion, timeout]).finally(() => clearTimeout(timer));
  writeSystemLog('push-task', 'ingest', {
    result: String(result),
    messages: pushed.length,
    format: pushed[0]?.cryptoFormat ?? '',
  });
  return result === true;
}

/** Returns the revision that the inbox has reached through these counts alone, if any. */
async function applyCounts(counts: PushCount[]): Promise<string | undefined> {
  if (counts.length === 0) return undefined;
  const { changed, revision } = await applyPushCounts(counts).catch((error) => {
    log('applying the counts failed', { error: String(error) });
    return { changed: 0, revision: null };
  });
  if (changed > 0) notifyInboxApplied(counts.map(({ conversationId }) => conversationId));
  let newestRevision = BigInt(0);
  for (const { inboxRevision } of counts) {
    if (BigInt(inboxRevision) > newestRevision) newestRevision = BigInt(inboxRevision);
  }
  return revision !== null && BigInt(revision) >= newestRevision ? String(newestRevision) : undefined;
}

async function writeSnapshots(conversationIds: Iterable<string>): Promise<void> {
  for (const conversationId of conversationIds) {
    await persistChatOpenSnapshotFromLocal(conversationId).catch((error) =>
      log('writing a snapshot failed', { error: String(error) }),
    );
  }
}
