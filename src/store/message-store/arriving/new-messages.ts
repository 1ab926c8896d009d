/** Messages that arrive while the app is running: each batch is stored, shown, counted and announced. */
import { perAccountAndMode } from '@/core/account-store';
import { createAccountCheck, ownUserId } from '@/core/current-account';
import type { NewMessageEvent } from '@/model/server-events';
import type { MessageEnvelope } from '@/model/types/messages';
import { getAppState } from '@/platform/app-state';
import { vibrateIncoming } from '@/session/native-push';
import { getLocalConversation } from '@/storage/conversations';
import { isDeviceFullError } from '@/storage/db-errors';
import { updateMessageDeliveryState } from '@/storage/messages';
import type { LocalMessageRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { hasWithheldSpaces } from '@/store/revealed-spaces';
import { createDevLogger } from '@/tools/dev-logger';
import { ensureDecodedViews } from '../decode';
import { bumpParentDiscussionCommentCount } from '../discussions';
import { showLocalNewMessages } from '../history/catch-up';
import { reportDelivery } from '../reading/acknowledgement';
import { isAtLiveEnd, isChatInView } from '../reading/visibility';
import { messageState } from '../state';
import { highestSequence } from '../timeline/chain';
import { mentionsOwnUser } from './mentions';
import { notifyOfMessages, waitForNotifications } from './notify';
import { showWithoutStoring } from './show-without-storing';
import { type StoredArrivals, storeArrivals } from './store-arrivals';

const log = createDevLogger('message-store');

const textOf = ({ results }: StoredArrivals, record: LocalMessageRecord) =>
  results.get(record.messageId)?.renderText ?? null;

const listMessagesFromOthers = ({ newMessages }: StoredArrivals) => {
  const userId = ownUserId();
  return newMessages.filter((record) => record.senderId !== null && record.senderId !== userId);
};

async function applyArrivals(conversationId: string, envelopes: MessageEnvelope[]): Promise<void> {
  // An unknown chat may belong to a space that must not be shown. If it doesn't, the next sync adds it.
  if (hasWithheldSpaces() && !(await getLocalConversation(conversationId))) return;
  const arrivals = await storeArrivals(conversationId, envelopes, { live: true }).catch(async (error) => {
    if (isDeviceFullError(error)) await showWithoutStoring(conversationId, envelopes, null);
    throw error;
  });
  for (const { id, deliveryState } of envelopes) {
    const storedMessage = arrivals.alreadyStored.get(id);
    if (storedMessage && storedMessage.deliveryState !== deliveryState)
      await updateMessageDeliveryState(id, deliveryState);
  }
  // Posts of the feed are in no chat list and trigger no notifications.
  if (envelopes[0]?.feedSpaceIds) return;
  await announceKnownMessages(conversationId, envelopes, arrivals);
  // Needed even if nothing new was stored here: another tab may have stored these messages. Also fetches
  // missing messages before them.
  await showLocalNewMessages(conversationId, {
    upTo: highestSequence(envelopes.map(({ sequence }) => sequence)),
  });
  if (arrivals.newMessages.length === 0) return refreshList(conversationId);
  await updateListAndPost(conversationId, arrivals);
  announceArrivals(conversationId, arrivals);
}

function refreshList(conversationId: string): void {
  const { refreshFromLocal } = useConversationListStore.getState();
  refreshFromLocal([conversationId]).catch((error) => log('refreshing the chat list failed', { error }));
}

/** Updates the chat's entry in the list, and the post that the messages comment on. */
async function updateListAndPost(conversationId: string, arrivals: StoredArrivals): Promise<void> {
  const userMessages = arrivals.newMessages.filter((record) => record.contentKind !== 'SYSTEM_NOTICE');
  await bumpParentDiscussionCommentCount(conversationId, userMessages.length);
  const list = useConversationListStore.getState();
  const hasUnreadMention =
    messageState.getState().activeConversationId !== conversationId &&
    listMessagesFromOthers(arrivals).some((record) =>
      mentionsOwnUser(arrivals.conversation?.type, textOf(arrivals, record)),
    );
  if (hasUnreadMention) await list.setUnreadMention(conversationId, true);
  refreshList(conversationId);
}

/** Vibrates for messages that the user sees arriving, and notifies them of the others. */
function announceArrivals(conversationId: string, arrivals: StoredArrivals): void {
  const { sequence } = arrivals.newMessages.at(-1)!;
  const isInView = isChatInView(conversationId);
  if (isInView && listMessagesFromOthers(arrivals).length > 0 && getAppState() === 'active')
    vibrateIncoming();
  // The chat screen itself reports to the server what was read.
  if (isInView && isAtLiveEnd(conversationId)) return;
  reportDelivery(conversationId, sequence);
  if (isInView) return;
  const userId = ownUserId();
  const messagesToAnnounce = arrivals.newMessages.filter(
    (record) => record.senderId === null || record.senderId !== userId,
  );
  notifyOfMessages(conversationId, messagesToAnnounce, (record) => textOf(arrivals, record));
}

/**
 * Announces messages that a sync stored before their events arrived: the user has not been notified of them
 * yet.
 */
async function announceKnownMessages(
  conversationId: string,
  envelopes: MessageEnvelope[],
  arrivals: StoredArrivals,
) {
  const storedBySync = envelopes.flatMap(({ id, deletedAt }) =>
    deletedAt ? [] : (arrivals.alreadyStored.get(id) ?? []),
  );
  if (storedBySync.length === 0) return;
  const results = await ensureDecodedViews(
    storedBySync,
    arrivals.conversation?.type ?? 'direct',
    ownUserId(),
  );
  announceArrivals(conversationId, { ...arrivals, newMessages: storedBySync, results });
}

/** New messages of one chat that are yet to be processed. */
interface ArrivalQueue {
  envelopes: MessageEnvelope[];
  /** Resolves when the queue is empty. */
  done: Promise<void>;
}

const getArrivalQueues = perAccountAndMode(() => new Map<string, ArrivalQueue>());

/** Resolves when all new messages that a chat has received so far are stored and shown. */
export function waitForNewMessages(conversationId: string): Promise<void> | undefined {
  return getArrivalQueues().get(conversationId)?.done;
}

export async function handleIncomingNew(event: NewMessageEvent): Promise<void> {
  await processNewMessage(event);
  await waitForNotifications(event.conversationId);
}

/** Messages that arrive while earlier ones are being processed wait, and are then processed together. */
function processNewMessage({ conversationId, message }: NewMessageEvent): Promise<void> {
  const queues = getArrivalQueues();
  const running = queues.get(conversationId);
  if (running) {
    running.envelopes.push(message);
    return running.done;
  }
  const queue: ArrivalQueue = { envelopes: [message], done: Promise.resolve() };
  queues.set(conversationId, queue);
  const isSameAccount = createAccountCheck();
  const processQueue = async () => {
    // Events from one network packet arrive one after another without a pause.
    await Promise.resolve();
    while (isSameAccount() && queue.envelopes.length > 0) {
      const batch = queue.envelopes;
      queue.envelopes = [];
      try {
        await applyArrivals(conversationId, batch);
      } catch (error) {
        log('applying new messages failed, the next sync brings them', { conversationId, error });
      }
    }
    queues.delete(conversationId);
  };
  queue.done = processQueue();
  return queue.done;
}
