import { perWorld } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { isDecoyMode, ownUserId } from '@/core/this-account';
import type { NewMessageEvent } from '@/model/server-events';
import type { MessageEnvelope } from '@/model/types/messages';
import { getAppState } from '@/platform/app-state';
import { vibrateIncoming } from '@/session/native-push';
import { getLocalConversation } from '@/storage/conversations';
import { updateMessageDeliveryState } from '@/storage/messages';
import type { LocalConversationRecord, LocalMessageRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { liveArrivalIds } from './arrival-marks';
import { showLocalNewMessages } from './catch-up';
import { bySequenceAscending } from './chain';
import { ensureDecodedViews } from './decode';
import { noteDelivery } from './delivery';
import { bumpParentDiscussionCommentCount } from './discussions';
import { mentionsOwnUser } from './mentions';
import { notifyOfMessages } from './notify';
import { adoptPendingTexts } from './own-echo';
import { touchPreview } from './preview-fields';
import { joinsRows, placeRow, toRowFromMessage } from './rows';
import { messageState } from './state';
import { storeArrivals } from './stored-messages';
import { updateTimeline } from './timelines';
import type { DecodeResult } from './types';
import { isAtLiveEnd, isChatInView } from './visibility';

/** Messages that arrive while the app runs: each batch is stored, shown, counted and announced. */

const log = createDevLogger('message-store');

/** What is new here of the messages that came together, in one chat. */
interface Arrivals {
  conversationId: string;
  /** Null for chats that are in no list, like comments. */
  conversation: LocalConversationRecord | null;
  /** Oldest first. */
  records: LocalMessageRecord[];
  results: Map<string, DecodeResult>;
  envelopes: MessageEnvelope[];
}

const textOf = ({ results }: Arrivals, record: LocalMessageRecord) =>
  results.get(record.messageId)?.renderText ?? null;

const fromOthers = ({ records }: Arrivals) => {
  const userId = ownUserId();
  return records.filter((record) => record.senderId !== null && record.senderId !== userId);
};

async function applyArrivals(conversationId: string, envelopes: MessageEnvelope[]): Promise<void> {
  const arrivals = await store(conversationId, envelopes);
  if (!arrivals) return;
  await show(arrivals); // first of all: somebody may be looking at the chat
  await count(arrivals);
  await announce(arrivals);
}

/** Null when all of them were here before. */
async function store(conversationId: string, envelopes: MessageEnvelope[]): Promise<Arrivals | null> {
  const userId = ownUserId();
  const unique = [...new Map(envelopes.map((envelope) => [envelope.id, envelope])).values()];
  const { fresh, known } = await storeArrivals(conversationId, unique);
  for (const { id, deliveryState } of unique) {
    const before = known.get(id);
    if (before && before.deliveryState !== deliveryState) await updateMessageDeliveryState(id, deliveryState);
  }
  if (fresh.length === 0) return null;
  const records = fresh.sort(bySequenceAscending);
  const conversation = await getLocalConversation(conversationId);
  const adopted = await adoptPendingTexts(conversationId, records, userId);
  const decoded = await ensureDecodedViews(
    records.filter((record) => !adopted.has(record.messageId)),
    conversation?.type ?? 'direct',
    userId,
  );
  return { conversationId, conversation, records, results: new Map([...decoded, ...adopted]), envelopes };
}

/** One change of the rows for all of them. */
async function show({ conversationId, records, results, envelopes }: Arrivals): Promise<void> {
  const userId = ownUserId();
  let missedSome = false;
  updateTimeline(conversationId, (timeline) => {
    if (timeline.hasMoreNewer) {
      const arrived = new Set(records.map((record) => record.clientMessageId));
      return {
        rows: timeline.rows.filter((row) => row.sequence !== null || !arrived.has(row.clientMessageId ?? '')),
        pendingNewerCount: timeline.pendingNewerCount + records.length,
      };
    }
    let { rows } = timeline;
    for (const record of records) {
      if (!joinsRows(rows, record)) {
        missedSome = true;
        break;
      }
      const { reactions } = envelopes.find(({ id }) => id === record.messageId) ?? {};
      const row = toRowFromMessage(record, results.get(record.messageId), userId, reactions ?? undefined);
      liveArrivalIds.add(row.key);
      if (row.clientMessageId) liveArrivalIds.add(row.clientMessageId);
      rows = placeRow(rows, row);
    }
    return { rows };
  });
  if (missedSome) await showLocalNewMessages(conversationId);
}

/** The chat's line in the list, and the post that the messages comment on. */
async function count(arrivals: Arrivals): Promise<void> {
  const { conversationId, conversation, records, results } = arrivals;
  const written = records.filter((record) => record.contentKind !== 'SYSTEM_NOTICE');
  await bumpParentDiscussionCommentCount(conversationId, written.length);
  const last = records.at(-1)!;
  await touchPreview(last, results.get(last.messageId));
  const list = useConversationListStore.getState();
  if (
    messageState.getState().activeConversationId !== conversationId &&
    fromOthers(arrivals).some((record) => mentionsOwnUser(conversation?.type, textOf(arrivals, record)))
  ) {
    await list.setUnreadMention(conversationId, true);
  }
  list.refreshFromLocal([conversationId]).catch((error) => log('chat list not refreshed', { error }));
}

/** What somebody sees is read at once; of the rest he is told. */
async function announce(arrivals: Arrivals): Promise<void> {
  const { conversationId, records } = arrivals;
  const { sequence } = records.at(-1)!;
  const inView = isChatInView(conversationId);
  if (inView && fromOthers(arrivals).length > 0 && getAppState() === 'active') vibrateIncoming();
  // The screen tells what of it was seen.
  if (inView && isAtLiveEnd(conversationId)) return;
  noteDelivery(conversationId, sequence);
  if (inView) return;
  const userId = ownUserId();
  const unheard = records.filter((record) => record.senderId === null || record.senderId !== userId);
  await notifyOfMessages(conversationId, unheard, (record) => textOf(arrivals, record));
}

interface Inbox {
  waiting: MessageEnvelope[];
  work: Promise<void>;
}

const worldInboxes = perWorld(() => new Map<string, Inbox>());

/** Ends when the new messages of a chat that have come so far are stored and shown. */
export const newMessagesRead = (conversationId: string): Promise<void> | undefined =>
  worldInboxes().get(conversationId)?.work;

/** What comes while the messages before are being read waits and is then read in one go. */
export async function handleIncomingNew({ conversationId, message }: NewMessageEvent): Promise<void> {
  if (isDecoyMode()) return;
  const inboxes = worldInboxes();
  const busy = inboxes.get(conversationId);
  if (busy) {
    busy.waiting.push(message);
    return busy.work;
  }
  const inbox: Inbox = { waiting: [message], work: Promise.resolve() };
  inboxes.set(conversationId, inbox);
  const work = async () => {
    // Events of one network packet come one after another without a pause.
    await Promise.resolve();
    while (inbox.waiting.length > 0) {
      const batch = inbox.waiting;
      inbox.waiting = [];
      try {
        await applyArrivals(conversationId, batch);
      } catch (error) {
        log('new messages not applied; the next sync brings them', { conversationId, error });
      }
    }
    inboxes.delete(conversationId);
  };
  inbox.work = work();
  return inbox.work;
}
