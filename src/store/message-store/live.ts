import { ackMessage } from '@/api/messages-api';
import { onAccountScopeChange } from '@/core/account-scope';
import { createDevLogger } from '@/core/dev-logger';
import { createKeyedQueue } from '@/core/keyed-queue';
import { forThisAccount, isDecoyMode, ownUserId } from '@/core/this-account';
import { decodeIncomingEnvelope } from '@/crypto/message-envelopes';
import type { DeletedMessageEvent, EditedMessageEvent, ReactionChangedEvent } from '@/model/server-events';
import type { MessageEnvelope } from '@/model/types/messages';
import { getAppState } from '@/platform/app-state';
import { vibrateIncoming } from '@/session/native-push';
import {
  dismissNotificationsForConversation,
  hasPresentedNotificationForMessage,
  notifyNewMessage,
} from '@/session/notifications';
import { getLocalConversation } from '@/storage/conversations';
import {
  deletePendingOutgoing,
  getMessageByDiscussionConversationId,
  getMessageById,
  listPendingOutgoing,
  removeLocalReaction,
  setLocalReaction,
  updateDiscussionUnreadCount,
  updateMessageDeleted,
  updateMessageDeliveryState,
  updateMessageEdited,
} from '@/storage/messages';
import { readReactions, writeViews } from '@/storage/messages/history';
import { listPendingOperations } from '@/storage/pending-operations';
import type { LocalMessageRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useUnreadStore } from '@/store/unread-store';
import { bySequenceAscending } from './chain';
import { ensureDecodedViews, toCryptoConversationType, viewOf } from './decode';
import { mentionsOwnUser } from './mentions';
import { resolveNotificationContent } from './notification-content';
import { refreshPreviewAfterEdit, touchPreview } from './preview-fields';
import { isSilenced } from './quiet-hours';
import { advanceReadCursors, isOwnReadEcho, markConversationReadLocalFirst } from './read';
import {
  contentFields,
  joinsRows,
  parseSystemNoticePayload,
  placeRow,
  tombstoneFields,
  toRowFromMessage,
} from './rows';
import { liveArrivalIds, unreadReactionMessageIds } from './shared-state';
import { editsUnderWay, storeArrivals } from './stored-messages';
import type { DecodeResult, GetStore, LiveActions, Slice } from './types';
import { isChatInView } from './visibility';

const log = createDevLogger('message-store');

/** Takes the text of own messages from the outbox: this device wrote them, so nothing has to be opened. */
async function adoptPendingTexts(
  conversationId: string,
  records: LocalMessageRecord[],
  userId: string | null,
): Promise<Map<string, DecodeResult>> {
  const texts = new Map<string, DecodeResult>();
  const own = records.filter((record) => record.senderId !== null && record.senderId === userId);
  if (own.length === 0) return texts;
  const outbox = await listPendingOutgoing(conversationId);
  for (const record of own) {
    const pending = outbox.find((candidate) => candidate.clientMessageId === record.clientMessageId);
    if (!pending) continue;
    const text = pending.contentText ?? (pending.attachments.length === 0 ? pending.draftText : null);
    if (text !== null && !record.deletedAt) {
      texts.set(record.messageId, { renderText: text, decodeStatus: 'decoded' });
    }
  }
  await writeViews(
    own.flatMap((record) => {
      const result = texts.get(record.messageId);
      return result ? [viewOf(record, result)] : [];
    }),
  );
  for (const record of own) {
    const pending = outbox.find((candidate) => candidate.clientMessageId === record.clientMessageId);
    if (pending) await deletePendingOutgoing(pending.localPendingId);
  }
  return texts;
}

async function notifyAbout(record: LocalMessageRecord, text: string | null): Promise<void> {
  const { conversationId, messageId, senderId } = record;
  const notice = parseSystemNoticePayload(record);
  if (senderId === null && notice?.type === 'CALL') return;
  const content = senderId
    ? await resolveNotificationContent(conversationId, senderId, text ?? '')
    : { title: 'Новое уведомление', body: text || 'Откройте приложение' };
  if (!content || (await hasPresentedNotificationForMessage(conversationId, messageId))) return;
  await notifyNewMessage({ ...content, conversationId, messageId });
}

async function maySpeakUp(conversationId: string): Promise<boolean> {
  const { secretIds } = useConversationListStore.getState();
  if (secretIds.has(conversationId)) return false;
  // A chat nobody can read the rules of announces itself rather than staying unheard.
  const conversation = await getLocalConversation(conversationId).catch(() => null);
  if (!conversation) return true;
  return !conversation.secret && !conversation.archived && !isSilenced(conversation);
}

async function applyArrivals(
  get: GetStore,
  conversationId: string,
  envelopes: MessageEnvelope[],
): Promise<void> {
  const userId = ownUserId();
  const unique = [...new Map(envelopes.map((envelope) => [envelope.id, envelope])).values()];
  const { fresh, known } = await storeArrivals(conversationId, unique);
  for (const { id, deliveryState } of unique) {
    const before = known.get(id);
    if (before && before.deliveryState !== deliveryState) await updateMessageDeliveryState(id, deliveryState);
  }
  if (fresh.length === 0) return;
  const records = fresh.sort(bySequenceAscending);
  const conversation = await getLocalConversation(conversationId);
  const adopted = await adoptPendingTexts(conversationId, records, userId);
  const decoded = await ensureDecodedViews(
    records.filter((record) => !adopted.has(record.messageId)),
    conversation?.type ?? 'direct',
    userId,
  );
  const results = new Map([...decoded, ...adopted]);
  const textOf = (record: LocalMessageRecord) => results.get(record.messageId)?.renderText ?? null;
  // First of all: somebody may be looking at the chat.
  await showArrivals(get, conversationId, records, results, envelopes);

  const written = records.filter((record) => record.contentKind !== 'SYSTEM_NOTICE');
  await get().bumpParentDiscussionCommentCount(conversationId, written.length);
  const last = records.at(-1)!;
  await touchPreview(last, results.get(last.messageId));
  const list = useConversationListStore.getState();
  const fromOthers = records.filter((record) => record.senderId !== null && record.senderId !== userId);
  if (
    get().activeConversationId !== conversationId &&
    fromOthers.some((record) => mentionsOwnUser(conversation?.type, textOf(record)))
  ) {
    await list.setUnreadMention(conversationId, true);
  }
  list.refreshFromLocal().catch((error) => log('chat list not refreshed', { error }));

  const inView = isChatInView(get(), conversationId);
  if (inView && fromOthers.length > 0 && getAppState() === 'active') vibrateIncoming();
  const isSeen = get().activeConversationAtBottom && !get().byConversation[conversationId]?.hasMoreNewer;
  if (inView && isSeen) {
    markConversationReadLocalFirst(conversationId, last.sequence);
    return;
  }
  // The sender hears of the delivery with the next message, should this one get lost.
  ackMessage(conversationId, { sequence: last.sequence, state: 'DELIVERED' }).catch(() => {});
  if (inView || !(await maySpeakUp(conversationId))) return;
  for (const record of records) {
    if (record.senderId !== null && record.senderId === userId) continue;
    await notifyAbout(record, textOf(record)).catch((error) => log('notification not shown', { error }));
  }
}

/** One change of the rows for all new messages of a chat. */
async function showArrivals(
  get: GetStore,
  conversationId: string,
  records: LocalMessageRecord[],
  results: Map<string, DecodeResult>,
  envelopes: MessageEnvelope[],
): Promise<void> {
  const userId = ownUserId();
  let missedSome = false;
  get().updateTimeline(conversationId, (timeline) => {
    if (timeline.hasMoreNewer) {
      const own = new Set(records.map((record) => record.clientMessageId));
      return {
        rows: timeline.rows.filter((row) => row.sequence !== null || !own.has(row.clientMessageId ?? '')),
        pendingNewerCount: timeline.pendingNewerCount + records.length,
      };
    }
    let { rows } = timeline;
    for (const record of records) {
      if (!joinsRows(rows, record)) {
        missedSome = true;
        break;
      }
      const envelope = envelopes.find(({ id }) => id === record.messageId);
      const row = toRowFromMessage(
        record,
        results.get(record.messageId),
        userId,
        envelope?.reactions ?? undefined,
      );
      liveArrivalIds.add(row.key);
      if (row.clientMessageId) liveArrivalIds.add(row.clientMessageId);
      rows = placeRow(rows, row);
    }
    return { rows };
  });
  if (missedSome) await get().showLocalNewMessages(conversationId);
}

/** The user's own words are newer than what the server knows. */
async function hasUnsentEdit(messageId: string): Promise<boolean> {
  if (editsUnderWay.has(messageId)) return true;
  const operations = await listPendingOperations();
  return operations.some(({ kind, targetId }) => kind === 'message_edit' && targetId === messageId);
}

interface Inbox {
  waiting: MessageEnvelope[];
  work: Promise<void>;
}

const inboxes = new Map<string, Inbox>();

/** What comes while the messages before are being read waits and is then read in one go. */
function receive(get: GetStore, conversationId: string, envelope: MessageEnvelope): Promise<void> {
  const busy = inboxes.get(conversationId);
  if (busy) {
    busy.waiting.push(envelope);
    return busy.work;
  }
  const inbox: Inbox = { waiting: [envelope], work: Promise.resolve() };
  inboxes.set(conversationId, inbox);
  const work = async () => {
    // Events of one network packet come one after another without a pause.
    await Promise.resolve();
    while (inbox.waiting.length > 0) {
      const batch = inbox.waiting;
      inbox.waiting = [];
      try {
        await applyArrivals(get, conversationId, batch);
      } catch (error) {
        log('new messages not applied; the next sync brings them', { conversationId, error });
      }
    }
    inboxes.delete(conversationId);
  };
  inbox.work = work();
  return inbox.work;
}

const inEventOrder = createKeyedQueue();

/**
 * What happened to one message follows in its order, after the message itself: a bot may change its words while they
 * are still being read here.
 */
function follow(conversationId: string, messageId: string, change: () => Promise<void>): Promise<void> {
  return inEventOrder(messageId, async () => {
    await inboxes.get(conversationId)?.work;
    await change();
  });
}

/** The newest count of a chat, while an older one is being stored: a burst of messages changes it as often. */
const unreadCounts = new Map<string, { next: number | null }>();
onAccountScopeChange(() => unreadCounts.clear());

async function applyUnreadCount(get: GetStore, conversationId: string, unreadCount: number): Promise<void> {
  const list = useConversationListStore.getState();
  await list.setUnreadCount(conversationId, unreadCount);
  if (unreadCount === 0) {
    await list.setUnreadMention(conversationId, false);
    void dismissNotificationsForConversation(conversationId);
  }
  void refreshTotals();
  const parent = await getMessageByDiscussionConversationId(conversationId);
  if (!parent) return;
  await updateDiscussionUnreadCount(parent.messageId, unreadCount);
  get().updateRow(parent.conversationId, parent.messageId, { discussionUnreadCount: unreadCount });
}

let totals: { again: boolean } | null = null;

/** The account's unread totals; a burst of changes asks for them twice at most. */
async function refreshTotals(): Promise<void> {
  if (totals) {
    totals.again = true;
    return;
  }
  totals = { again: false };
  try {
    do {
      totals.again = false;
      await useUnreadStore.getState().refresh();
    } while (totals.again);
  } finally {
    totals = null;
  }
}

async function applyEdit(
  get: GetStore,
  { conversationId, messageId, ciphertext, editedAt }: EditedMessageEvent,
): Promise<void> {
  const record = await getMessageById(messageId);
  // Without its header the new text cannot be opened; the message comes whole with its page.
  if (!record || record.deletedAt || (await hasUnsentEdit(messageId))) return;
  const conversation = await getLocalConversation(conversationId);
  const decoded = await forThisAccount(
    decodeIncomingEnvelope({
      conversationId,
      conversationType: toCryptoConversationType(conversation?.type ?? 'direct'),
      senderId: record.senderId,
      senderDeviceId: record.senderDeviceId,
      cryptoFormat: record.cryptoFormat,
      ciphertext,
      messageHeader: record.messageHeader,
    }),
  );
  const renderText = decoded.status === 'decoded' ? (decoded.text ?? null) : null;
  await writeViews([viewOf(record, { renderText, decodeStatus: decoded.status })]);
  // Last: once the time of the edit is stored, nobody looks for the new words again.
  await updateMessageEdited(messageId, ciphertext, editedAt);
  get().updateRow(conversationId, messageId, {
    ...contentFields(renderText),
    decodeStatus: decoded.status,
    editedAt,
  });
  await refreshPreviewAfterEdit(conversationId, messageId, renderText, decoded.status);
}

async function applyDeletion(
  get: GetStore,
  { conversationId, messageId, deletedAt }: DeletedMessageEvent,
): Promise<void> {
  const record = await getMessageById(messageId);
  if (record) {
    await updateMessageDeleted(messageId, deletedAt);
    await writeViews([viewOf(record, { renderText: null, decodeStatus: 'tombstoned' }, deletedAt)]);
  }
  get().updateRow(conversationId, messageId, tombstoneFields);
  if (record) await get().refreshPreviewAfterDeletion(conversationId, messageId);
}

async function applyReaction(
  get: GetStore,
  { conversationId, messageId, userId, emoji, attachmentId }: ReactionChangedEvent,
): Promise<void> {
  if (emoji) await setLocalReaction(messageId, userId, emoji, attachmentId ?? undefined);
  else await removeLocalReaction(messageId, userId, attachmentId ?? undefined);
  const reactions = (await readReactions([messageId])).get(messageId) ?? [];
  get().updateRow(conversationId, messageId, { reactions });

  const ownId = ownUserId();
  if (!emoji || !ownId || userId === ownId || attachmentId?.startsWith('poll:')) return;
  if (get().activeConversationId === conversationId) return;
  if ((await getMessageById(messageId))?.senderId !== ownId) return;
  const messageIds = unreadReactionMessageIds.get(conversationId) ?? new Set();
  unreadReactionMessageIds.set(conversationId, messageIds.add(messageId));
  await useConversationListStore.getState().setUnreadReaction(conversationId, true);
}

export const createLiveSlice: Slice<LiveActions> = (set, get) => ({
  async handleIncomingNew({ conversationId, message }) {
    if (isDecoyMode()) return;
    await receive(get, conversationId, message);
  },

  async handleIncomingEdited(event) {
    if (isDecoyMode()) return;
    await follow(event.conversationId, event.messageId, () => applyEdit(get, event));
  },

  async handleIncomingDeleted(event) {
    if (isDecoyMode()) return;
    await follow(event.conversationId, event.messageId, () => applyDeletion(get, event));
  },

  handleIncomingAck({ conversationId, userId, sequence, state, readAt = new Date().toISOString() }) {
    if (state !== 'READ' || isDecoyMode()) return;
    set((store) => {
      const cursors = advanceReadCursors(store.readCursorsByConversation, [
        { conversationId, userId, sequence, readAt },
      ]);
      return cursors === store.readCursorsByConversation ? store : { readCursorsByConversation: cursors };
    });
  },

  async handleReactionChanged(event) {
    if (isDecoyMode()) return;
    await follow(event.conversationId, event.messageId, () => applyReaction(get, event));
  },

  async handleUnreadCountChanged({ conversationId, unreadCount }) {
    if (isDecoyMode()) return;
    const underWay = unreadCounts.get(conversationId);
    if (underWay) {
      underWay.next = unreadCount;
      return;
    }
    const counts: { next: number | null } = { next: unreadCount };
    unreadCounts.set(conversationId, counts);
    try {
      while (counts.next !== null && unreadCounts.get(conversationId) === counts) {
        const count = counts.next;
        counts.next = null;
        await applyUnreadCount(get, conversationId, count);
      }
    } finally {
      if (unreadCounts.get(conversationId) === counts) unreadCounts.delete(conversationId);
    }
  },

  handleConversationReadUpdated({ conversationId, sequence, lastReadSeq }) {
    if (isDecoyMode()) return;
    void refreshTotals();
    const position = sequence ?? lastReadSeq;
    if (!position || isOwnReadEcho(conversationId, position)) return;
    const userId = ownUserId() ?? '';
    const readAt = new Date().toISOString();
    set(({ readCursorsByConversation, readElsewhere }) => ({
      readElsewhere: { conversationId, sequence: position, tick: (readElsewhere?.tick ?? 0) + 1 },
      readCursorsByConversation: advanceReadCursors(readCursorsByConversation, [
        { conversationId, userId, sequence: position, readAt },
      ]),
    }));
  },
});
