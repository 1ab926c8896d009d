/** Messages that arrive by push or with a sync of the inbox. */
import { perAccount } from '@/core/account-store';
import { ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import { contextOfRecord } from '@/messaging/chat-context';
import type { IngestOutcome } from '@/messaging/inbox-sync';
import type { MessageEnvelope } from '@/model/types/messages';
import { findReadMark } from '@/model/unread';
import {
  changeLocalConversation,
  getLocalConversation,
  getLocalConversations,
} from '@/storage/conversations';
import {
  deleteMessagesBefore,
  messageRecordFromEnvelope,
  readChainDesc,
  readExistingRecords,
  readStoredMessages,
  type StoredMessage,
} from '@/storage/messages';
import type { LocalConversationRecord, LocalMessageRecord } from '@/storage/types';
import { savePreviews, useConversationListStore } from '@/store/conversation-list-store';
import { createDevLogger } from '@/tools/dev-logger';
import { decryptNewMessages, getStoredResult, isChained, updateKeyState } from '../decode';
import { showLocalNewMessages } from '../history/catch-up';
import { advancePreview, previewFromMessage, scheduleListRepaint } from '../preview-fields';
import { resetPreviewToLatestLocal } from '../previews';
import { applyServerReadMark, isOwnReadEcho, loadUnreadState } from '../reading/own-read-marks';
import { loadReadCursors } from '../reading/read';
import { isChatInView } from '../reading/visibility';
import { areNeighbours, bySequenceAscending, compareSequences } from '../timeline/chain';
import type { DecodeResult } from '../types';
import { applyMessageChanges, changesAutoDeleteTime, syncMessageChanges } from './change-feed';
import { mentionsOwnUser } from './mentions';
import { notifyOfMissedMessage } from './notify';
import { storeArrivals } from './store-arrivals';
import { importEnvelopes } from './stored-messages';

const log = createDevLogger('message-store');

/** How long the list waits for previews of chats whose keys must be fetched. */
const PREVIEW_TIMEOUT_MS = 400;

/** Returns whether the messages continue the stored history without a gap. */
function continuesHistory(
  newestStored: string | null,
  messages: Pick<MessageEnvelope, 'sequence' | 'prevSequence'>[],
): boolean {
  let newest = newestStored;
  if (newest === null) return false;
  for (const { sequence, prevSequence } of messages.slice().sort(bySequenceAscending)) {
    if (compareSequences(sequence, newest) <= 0) continue;
    if (prevSequence !== newest) return false;
    newest = sequence;
  }
  return true;
}

const countsAsUnread = (record: LocalMessageRecord, userId: string | null) =>
  record.senderId !== userId &&
  !record.deletedAt &&
  record.contentKind !== 'SYSTEM_NOTICE' &&
  !isOwnReadEcho(record.conversationId, record.sequence);

const hasMention = (
  { type }: LocalConversationRecord,
  unread: LocalMessageRecord[],
  results: Map<string, DecodeResult>,
) => unread.some(({ messageId }) => mentionsOwnUser(type, results.get(messageId)?.renderText ?? null));

/** Adds new messages to the chat's unread count until the server sends its own. */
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
  const isMentioned = hasMention(conversation, unread, results);
  await changeLocalConversation(conversationId, {
    unreadCount,
    ...(isMentioned && { hasUnreadMention: true }),
  });
  useConversationListStore.setState((state) => ({
    conversations: state.conversations.map((listed) =>
      listed.conversationId === conversationId
        ? { ...listed, unreadCount, hasUnreadMention: isMentioned || listed.hasUnreadMention }
        : listed,
    ),
  }));
}

/** Returns whether a stored message was edited or deleted. */
function isChanged({ deletedAt, editedAt }: MessageEnvelope, stored: StoredMessage | undefined): boolean {
  if (!stored || stored.deletedAt) return false;
  return Boolean(deletedAt || (editedAt && editedAt !== stored.editedAt));
}

const hasNewExpiry = ({ expiresAt }: MessageEnvelope, stored: StoredMessage | undefined) =>
  stored !== undefined && (expiresAt ?? null) !== stored.expiresAt;

/** Applies edits, deletions and new auto-delete times that the device missed while it was offline. */
async function applyMissedChanges(
  conversationId: string,
  envelopes: MessageEnvelope[],
  stored: Map<string, StoredMessage>,
): Promise<void> {
  const withNewExpiry = envelopes.filter((envelope) => hasNewExpiry(envelope, stored.get(envelope.id)));
  const changed = envelopes.filter(
    (envelope) => withNewExpiry.includes(envelope) || isChanged(envelope, stored.get(envelope.id)),
  );
  if (changed.length > 0) await applyMessageChanges(conversationId, changed);
  const hasAutoDeleteNotice = envelopes.some(
    (envelope) => !stored.has(envelope.id) && changesAutoDeleteTime(envelope),
  );
  const areAllDeleted = envelopes.every(({ deletedAt }) => deletedAt);
  const hasOlder = async () => (await readChainDesc(conversationId, null, 1)).length > 0;
  // A new auto-delete time also applies to older messages, which this sync did not include. If all messages
  // of the sync were deleted, older ones may have been, too.
  if (withNewExpiry.length > 0 || ((hasAutoDeleteNotice || areAllDeleted) && (await hasOlder()))) {
    void syncMessageChanges(conversationId, { hasNewestPage: false });
  }
}

/**
 * Returns whether the messages can only be decrypted after others that are missing here. `newEnvelopes`:
 * oldest first.
 */
async function mustWaitForOlder(conversationId: string, newEnvelopes: MessageEnvelope[]): Promise<boolean> {
  if (!newEnvelopes.some(isChained)) return false;
  const [newestStored] = await readChainDesc(conversationId, null, 1);
  const oldest = newEnvelopes[0]!;
  return (
    newestStored !== undefined &&
    compareSequences(oldest.sequence, newestStored.sequence) > 0 &&
    !areNeighbours(oldest, newestStored)
  );
}

/** Stores messages from a push. Returns true if they continue the stored history without a gap. */
export async function ingestPushedMessages(
  conversationId: string,
  envelopes: MessageEnvelope[],
): Promise<boolean> {
  if (envelopes.length === 0) return false;
  try {
    const conversation = await getLocalConversation(conversationId);
    if (!conversation) return false;
    await updateKeyState(contextOfRecord(conversation));
    const [newestStored] = await readChainDesc(conversationId, null, 1);
    const { newMessages, results } = await storeArrivals(conversationId, envelopes);
    if (newMessages.length > 0) {
      if (!isChatInView(conversationId)) {
        await bumpUnreadFromPush(conversation, newMessages, results, ownUserId());
      }
      scheduleListRepaint(conversationId);
      await showLocalNewMessages(conversationId);
    }
    return continuesHistory(newestStored?.sequence ?? null, envelopes);
  } catch (error) {
    log('ingestPushedMessages failed (non-fatal)', { conversationId, error });
    return false;
  }
}

/**
 * Shows the last message of each chat in the list, and returns whether any is new. Skips messages in old
 * formats, which can only be decrypted after those before them.
 */
export async function previewInboxMessages(messagesByChat: MessageEnvelope[][]): Promise<boolean> {
  const newestEnvelopes = messagesByChat
    .map((messages) => messages.slice().sort(bySequenceAscending).at(-1)!)
    .filter((envelope) => !envelope.deletedAt && !isChained(envelope));
  const [stored, chats] = await Promise.all([
    readStoredMessages(newestEnvelopes.map(({ id }) => id)),
    getLocalConversations(newestEnvelopes.map(({ conversationId }) => conversationId)),
  ]);
  const records = newestEnvelopes.filter(({ id }) => !stored.has(id)).map(messageRecordFromEnvelope);
  const types = new Map(chats.map(({ conversationId, type }) => [conversationId, type]));
  const decryptPreview = async (record: LocalMessageRecord) => {
    const type = types.get(record.conversationId) ?? null;
    const results = await decryptNewMessages([record], new Map(), type, ownUserId(), PREVIEW_TIMEOUT_MS);
    const result = results.get(record.messageId);
    return result ? [previewFromMessage(record, result)] : [];
  };
  const previews = (await rejectIfAccountChanged(Promise.all(records.map(decryptPreview)))).flat();
  await savePreviews(previews);
  return previews.length > 0;
}

/** By chat, how many more unread messages the device had than the server when they were last compared. */
const accountUnreadSurplus = perAccount(() => new Map<string, number>());

/**
 * Requests how far the user has read if more messages are unread here than on the server. Another device may
 * have read further while this one was offline, and the newest messages do not show how far. An unchanged
 * surplus triggers no new request: messages that were deleted in the meantime also leave one.
 */
async function checkReadOnOtherDevice(conversationId: string, newest: MessageEnvelope, unreadCount: number) {
  const [newestStored] = await readChainDesc(conversationId, null, 1);
  if (newestStored?.sequence !== newest.sequence) return; // others have arrived since the server counted
  const surplus = (await loadUnreadState(conversationId, ownUserId())).count - unreadCount;
  const surpluses = accountUnreadSurplus();
  const previousSurplus = surpluses.get(conversationId);
  surpluses.set(conversationId, surplus);
  if (surplus <= 0 || surplus === previousSurplus) return;
  void loadReadCursors(conversationId).then((isLoaded) => {
    if (!isLoaded) surpluses.delete(conversationId);
  });
}

/**
 * Updates the chat's preview in the list after changes to stored messages. New messages have updated it when
 * they were stored. `envelopes`: oldest first.
 */
async function updateListPreview(
  { conversationId, type, lastMessageSequence }: LocalConversationRecord,
  envelopes: MessageEnvelope[],
  stored: Map<string, StoredMessage>,
  { isCleared }: { isCleared: boolean },
): Promise<void> {
  // The server still has messages that the user hid on this device, or deleted while offline.
  const isDeletedOrHidden = ({ id, deletedAt }: MessageEnvelope) => {
    const local = stored.get(id);
    return Boolean(deletedAt || local?.deletedAt || local?.hiddenLocally);
  };
  const newest = envelopes.findLast((envelope) => !isDeletedOrHidden(envelope));
  const isLastMessageGone =
    isCleared ||
    envelopes.some((envelope) => envelope.sequence === lastMessageSequence && isDeletedOrHidden(envelope));
  const storedNewest = newest && stored.get(newest.id);
  if (!newest || isLastMessageGone) await resetPreviewToLatestLocal(conversationId);
  else if (storedNewest) await advancePreview(storedNewest, await getStoredResult(storedNewest, type));
}

/** Stores what a sync reports about a chat's newest messages. */
export async function ingestInboxMessages(
  conversationId: string,
  envelopes: MessageEnvelope[],
  unreadCount: number,
): Promise<IngestOutcome> {
  if (envelopes.length === 0) {
    // The chat was emptied while the device was offline, or its last message was too long to be included. If the
    // chat is open, its messages may already be deleted here, but the list still shows the last one.
    const [newestStored] = await readChainDesc(conversationId, null, 1);
    const chat = await getLocalConversation(conversationId);
    return newestStored || chat?.lastMessageSequence ? 'needs-tail' : 'skipped';
  }
  const { chat: conversation, messages: stored } = await readExistingRecords(conversationId, envelopes);
  if (!conversation) return 'missing';
  const ordered = envelopes.slice().sort(bySequenceAscending);
  const [oldest] = ordered;
  // The chat starts with this message: older ones were cleared.
  const isCleared =
    oldest!.prevSequence === null && (await deleteMessagesBefore(conversationId, oldest!.sequence));
  const userId = ownUserId();
  const readUpTo = findReadMark(
    ordered.slice().reverse(),
    unreadCount,
    userId,
    conversation.type === 'system',
  );
  if (readUpTo) applyServerReadMark(conversationId, readUpTo);
  await applyMissedChanges(conversationId, ordered, stored);

  const newEnvelopes = ordered.filter((envelope) => !stored.has(envelope.id));
  const records = importEnvelopes(newEnvelopes);
  let results = new Map<string, DecodeResult>();
  if (newEnvelopes.length > 0) {
    if (await mustWaitForOlder(conversationId, newEnvelopes)) return 'needs-tail';
    await updateKeyState(contextOfRecord(conversation));
    const arrivals = await storeArrivals(conversationId, newEnvelopes);
    results = arrivals.results;
    // If the user has just opened the chat, that stored them without updating the list.
    for (const [id, message] of arrivals.alreadyStored) stored.set(id, message);
  }
  if (!readUpTo) await checkReadOnOtherDevice(conversationId, ordered.at(-1)!, unreadCount);

  await updateListPreview(conversation, ordered, stored, { isCleared });
  if (newEnvelopes.length === 0) return 'ok';

  if (unreadCount > 0) {
    const unread = records.filter((record) => countsAsUnread(record, userId)).slice(-unreadCount);
    if (hasMention(conversation, unread, results)) {
      await changeLocalConversation(conversationId, { hasUnreadMention: true });
    }
    // A message without a result was delivered by an event in the meantime.
    const missed = unread.findLast(({ messageId }) => results.has(messageId));
    if (missed) notifyOfMissedMessage(missed, results.get(missed.messageId)!.renderText);
  }
  await showLocalNewMessages(conversationId);
  return 'ok';
}
