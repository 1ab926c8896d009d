import { createDevLogger } from '@/core/dev-logger';
import { isDecoyMode, ownUserId } from '@/core/this-account';
import type { MessageEnvelope } from '@/model/types/messages';
import { getAppState } from '@/platform/app-state';
import { isDecoyConversationId } from '@/session/decoy-data';
import {
  getLocalConversation,
  setUnreadMention,
  updateConversationUnreadCount,
} from '@/storage/conversations';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import {
  readChainAsc,
  readChainDesc,
  readStoredMessages,
  type StoredMessage,
} from '@/storage/messages/history';
import type { LocalConversationRecord, LocalMessageRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { areNeighbours, bySequenceAscending, compareSequences } from './chain';
import { HISTORY_PAGE_SIZE } from './constants';
import { ensureDecodedViews, readResult, toCryptoConversationType } from './decode';
import { mentionsOwnUser } from './mentions';
import { scheduleListRepaint, touchPreview } from './preview-fields';
import { newestDelivered } from './rows';
import { awayArrivalKeys } from './shared-state';
import { recordsFromEnvelopes, storeArrivals } from './stored-messages';
import type { ArrivalActions, DecodeResult, InternalActions, Slice } from './types';
import { isChatInView } from './visibility';
import { readNewerRun } from './window';

const log = createDevLogger('message-store');

/** These open only in the order of their chain, so a message behind a hole must wait for the missing ones. */
const CHAINED_FORMATS = ['DIRECT_RATCHET_V1', 'GROUP_SENDERKEY_V1'];

const updateKeyState = (conversation: LocalConversationRecord) =>
  ensureActiveKeyState(
    conversation.conversationId,
    toCryptoConversationType(conversation.type),
    conversation.groupStateVersion ?? null,
  );

/** Whether the messages continue the stored history without a hole. */
function continuesHistory(
  newestStored: string | null,
  messages: Pick<MessageEnvelope, 'sequence' | 'prevSequence'>[],
): boolean {
  let reached = newestStored;
  if (reached === null) return false;
  for (const { sequence, prevSequence } of messages.slice().sort(bySequenceAscending)) {
    if (compareSequences(sequence, reached) <= 0) continue;
    if (prevSequence !== reached) return false;
    reached = sequence;
  }
  return true;
}

const countsAsUnread = (record: LocalMessageRecord, userId: string | null) =>
  record.senderId !== userId && !record.deletedAt && record.contentKind !== 'SYSTEM_NOTICE';

const hasMention = (
  { type }: LocalConversationRecord,
  unread: LocalMessageRecord[],
  results: Map<string, DecodeResult>,
) => unread.some(({ messageId }) => mentionsOwnUser(type, results.get(messageId)?.renderText ?? null));

/** The server's own count comes later; until then the chat shows what has arrived. */
async function bumpUnreadFromPush(
  conversation: LocalConversationRecord,
  records: LocalMessageRecord[],
  results: Map<string, DecodeResult>,
  userId: string | null,
): Promise<void> {
  const unread = records.filter((record) => countsAsUnread(record, userId));
  if (unread.length === 0) return;
  const { conversationId } = conversation;
  const unreadCount = conversation.unreadCount + unread.length;
  await updateConversationUnreadCount(conversationId, unreadCount);
  const isMentioned = hasMention(conversation, unread, results);
  if (isMentioned) await setUnreadMention(conversationId, true);
  useConversationListStore.setState((state) => ({
    conversations: state.conversations.map((listed) =>
      listed.conversationId === conversationId
        ? { ...listed, unreadCount, hasUnreadMention: isMentioned || listed.hasUnreadMention }
        : listed,
    ),
  }));
}

/** Whether a message was edited or deleted while the device heard of nothing. */
function isChanged({ deletedAt, editedAt }: MessageEnvelope, before: StoredMessage | undefined): boolean {
  if (!before || before.deletedAt) return false;
  return Boolean(deletedAt || (editedAt && editedAt !== before.editedAt));
}

/** Whether the messages open only after others that are not here yet. `arrived`: the oldest first. */
async function mustWaitForOlder(conversationId: string, arrived: MessageEnvelope[]): Promise<boolean> {
  if (!arrived.some(({ cryptoFormat }) => CHAINED_FORMATS.includes(cryptoFormat))) return false;
  const [newestStored] = await readChainDesc(conversationId, null, 1);
  const oldest = arrived[0]!;
  return (
    newestStored !== undefined &&
    compareSequences(oldest.sequence, newestStored.sequence) > 0 &&
    !areNeighbours(oldest, newestStored)
  );
}

/** Whether messages between a shown one and the newest are missing on the device. */
async function endsAtHole(conversationId: string, sequence: string): Promise<boolean> {
  const [shown] = await readChainAsc(conversationId, sequence, 1);
  return shown !== undefined && (await readNewerRun(conversationId, shown, HISTORY_PAGE_SIZE)).end === 'hole';
}

type ArrivalSlice = ArrivalActions & Pick<InternalActions, 'ingestInboxMessages' | 'showLocalNewMessages'>;

export const createArrivalSlice: Slice<ArrivalSlice> = (_set, get) => ({
  async ingestPushedMessages(conversationId, envelopes) {
    if (envelopes.length === 0 || isDecoyMode()) return false;
    try {
      const conversation = await getLocalConversation(conversationId);
      if (!conversation) return false;
      await updateKeyState(conversation);
      const [newestStored] = await readChainDesc(conversationId, null, 1);
      const userId = ownUserId();
      const { fresh } = await storeArrivals(conversationId, envelopes);
      if (fresh.length > 0) {
        const results = await ensureDecodedViews(fresh, conversation.type, userId);
        const newest = fresh
          .filter((record) => !record.deletedAt)
          .sort(bySequenceAscending)
          .at(-1);
        if (newest) await touchPreview(newest, results.get(newest.messageId));
        if (!isChatInView(get(), conversationId)) {
          await bumpUnreadFromPush(conversation, fresh, results, userId);
        }
        scheduleListRepaint();
        await get().showLocalNewMessages(conversationId);
      }
      return continuesHistory(newestStored?.sequence ?? null, envelopes);
    } catch (error) {
      log('ingestPushedMessages failed (non-fatal)', { conversationId, error });
      return false;
    }
  },

  async ingestInboxMessages(conversationId, envelopes, unreadCount) {
    if (envelopes.length === 0 || isDecoyMode()) return 'skipped';
    const conversation = await getLocalConversation(conversationId);
    if (!conversation) return 'missing';
    const ordered = envelopes.slice().sort(bySequenceAscending);
    const stored = await readStoredMessages(ordered.map((envelope) => envelope.id));
    const changed = ordered.filter((envelope) => isChanged(envelope, stored.get(envelope.id)));
    if (changed.length > 0) await get().applyMessageChanges(conversationId, changed);

    const arrived = ordered.filter((envelope) => !stored.has(envelope.id));
    const userId = ownUserId();
    const records = recordsFromEnvelopes(arrived);
    let results = new Map<string, DecodeResult>();
    if (arrived.length > 0) {
      if (await mustWaitForOlder(conversationId, arrived)) return 'needs-tail';
      await updateKeyState(conversation);
      await storeArrivals(conversationId, arrived);
      results = await ensureDecodedViews(records, conversation.type, userId);
    }

    const newest = ordered.findLast((envelope) => !envelope.deletedAt);
    const last = conversation.lastMessageSequence;
    const lastIsGone = ordered.some(({ deletedAt, sequence }) => deletedAt && sequence === last);
    if (newest && !lastIsGone) {
      const record = stored.get(newest.id) ?? records.find(({ messageId }) => messageId === newest.id)!;
      await touchPreview(record, results.get(newest.id) ?? (await readResult(newest.id)));
    } else {
      await get().resetPreviewToLatestLocal(conversationId);
    }
    if (arrived.length === 0) return 'ok';

    const unread = records.filter((record) => countsAsUnread(record, userId));
    if (unreadCount > 0 && hasMention(conversation, unread.slice(-unreadCount), results)) {
      await setUnreadMention(conversationId, true);
    }
    await get()
      .showLocalNewMessages(conversationId)
      .catch((error) => log('open chat not brought up to date', { conversationId, error }));
    return 'ok';
  },

  async showLocalNewMessages(conversationId, away = false) {
    if (isDecoyMode() || isDecoyConversationId(conversationId)) return;
    const timeline = get().byConversation[conversationId];
    if (!timeline || timeline.hasMoreNewer) return;
    if (timeline.isLoadingInitial || timeline.unreadAnchorPending) return;
    const top = newestDelivered(timeline.rows)?.sequence ?? null;
    const [newestStored] = await readChainDesc(conversationId, null, 1);
    if (!newestStored || (top !== null && compareSequences(newestStored.sequence, top) <= 0)) return;
    const cameUnseen = get().activeConversationId === conversationId && (away || getAppState() !== 'active');
    const context = get().activeConversationMeta;
    if (
      top !== null &&
      context?.conversationId === conversationId &&
      (await endsAtHole(conversationId, top))
    ) {
      await get().resyncActiveConversation(context);
    }
    await get().showStoredTail(conversationId, (rows) => {
      if (!cameUnseen) return;
      for (const row of rows) {
        if (row.sequence === null || row.isOwn || row.isDeleted) continue;
        if (top === null || compareSequences(row.sequence, top) > 0) awayArrivalKeys.add(row.key);
      }
    });
  },
});
