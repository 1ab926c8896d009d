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

/** Messages that arrive while the app is running: each batch is stored, shown, counted and announced. */

const log = createDevLogger('message-store');

const textOf = ({ results }: StoredArrivals, record: LocalMessageRecord) =>
  results.get(record.messageId)?.renderText ?? null;

const fromOthers = ({ fresh }: StoredArrivals) => {
  const userId = ownUserId();
  return fresh.filter((record) => record.senderId !== null && record.senderId !== userId);
};

async function applyArrivals(conversationId: string, envelopes: MessageEnvelope[]): Promise<void> {
  if (hasWithheldSpaces() && !(await getLocalConversation(conversationId))) return; // the sync delivers what may be shown
  const taken = await storeArrivals(conversationId, envelopes, { live: true }).catch(async (error) => {
    if (isDeviceFullError(error)) await showWithoutStoring(conversationId, envelopes, null);
    throw error;
  });
  for (const { id, deliveryState } of envelopes) {
    const before = taken.known.get(id);
    if (before && before.deliveryState !== deliveryState) await updateMessageDeliveryState(id, deliveryState);
  }
  // Posts of the feed are in no chat list and trigger no notifications.
  if (envelopes[0]?.feedSpaceIds) return;
  await announceKnown(conversationId, envelopes, taken);
  // Earlier ones may be missing here, or another tab has stored them.
  await showLocalNewMessages(conversationId, {
    upTo: highestSequence(envelopes.map(({ sequence }) => sequence)),
  });
  if (taken.fresh.length === 0) return refreshList(conversationId);
  await count(conversationId, taken);
  announce(conversationId, taken);
}

function refreshList(conversationId: string): void {
  const { refreshFromLocal } = useConversationListStore.getState();
  refreshFromLocal([conversationId]).catch((error) => log('refreshing the chat list failed', { error }));
}

/** Updates the chat's entry in the list, and the post that the messages comment on. */
async function count(conversationId: string, taken: StoredArrivals): Promise<void> {
  const written = taken.fresh.filter((record) => record.contentKind !== 'SYSTEM_NOTICE');
  await bumpParentDiscussionCommentCount(conversationId, written.length);
  const list = useConversationListStore.getState();
  if (
    messageState.getState().activeConversationId !== conversationId &&
    fromOthers(taken).some((record) => mentionsOwnUser(taken.conversation?.type, textOf(taken, record)))
  ) {
    await list.setUnreadMention(conversationId, true);
  }
  refreshList(conversationId);
}

/** Vibrates for messages that the user sees arriving, and notifies them of the others. */
function announce(conversationId: string, taken: StoredArrivals): void {
  const { sequence } = taken.fresh.at(-1)!;
  const inView = isChatInView(conversationId);
  if (inView && fromOthers(taken).length > 0 && getAppState() === 'active') vibrateIncoming();
  // The chat screen itself reports to the server what was read.
  if (inView && isAtLiveEnd(conversationId)) return;
  reportDelivery(conversationId, sequence);
  if (inView) return;
  const userId = ownUserId();
  const unheard = taken.fresh.filter((record) => record.senderId === null || record.senderId !== userId);
  notifyOfMessages(conversationId, unheard, (record) => textOf(taken, record));
}

/**
 * Announces messages that a sync stored before their events arrived: the user has not been notified of them
 * yet.
 */
async function announceKnown(conversationId: string, envelopes: MessageEnvelope[], taken: StoredArrivals) {
  const fresh = envelopes.flatMap(({ id, deletedAt }) => (deletedAt ? [] : (taken.known.get(id) ?? [])));
  if (fresh.length === 0) return;
  const results = await ensureDecodedViews(fresh, taken.conversation?.type ?? 'direct', ownUserId());
  announce(conversationId, { ...taken, fresh, results });
}

interface Inbox {
  waiting: MessageEnvelope[];
  work: Promise<void>;
}

const worldInboxes = perAccountAndMode(() => new Map<string, Inbox>());

/** Resolves when all new messages that a chat has received so far are stored and shown. */
export function waitForNewMessages(conversationId: string): Promise<void> | undefined {
  return worldInboxes().get(conversationId)?.work;
}

export async function handleIncomingNew(event: NewMessageEvent): Promise<void> {
  await readNew(event);
  await waitForNotifications(event.conversationId);
}

/** Messages that arrive while earlier ones are being processed wait, and are then processed together. */
function readNew({ conversationId, message }: NewMessageEvent): Promise<void> {
  const inboxes = worldInboxes();
  const busy = inboxes.get(conversationId);
  if (busy) {
    busy.waiting.push(message);
    return busy.work;
  }
  const inbox: Inbox = { waiting: [message], work: Promise.resolve() };
  inboxes.set(conversationId, inbox);
  const isStillHere = createAccountCheck();
  const work = async () => {
    // Events from one network packet arrive one after another without a pause.
    await Promise.resolve();
    while (isStillHere() && inbox.waiting.length > 0) {
      const batch = inbox.waiting;
      inbox.waiting = [];
      try {
        await applyArrivals(conversationId, batch);
      } catch (error) {
        log('applying new messages failed, the next sync brings them', { conversationId, error });
      }
    }
    inboxes.delete(conversationId);
  };
  inbox.work = work();
  return inbox.work;
}
