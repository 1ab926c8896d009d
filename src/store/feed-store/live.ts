/** Applies what other users do while the feed is open. */
import { getFeed } from '@/api/feed-api';
import { perAccountAndMode } from '@/core/account-store';
import { ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import { onChatKeysChanged } from '@/crypto/chat-keys';
import { onQueuedChangeRejected } from '@/messaging/pending-operations';
import type {
  DiscussionChangedEvent,
  EditedMessageEvent,
  FeedChangedEvent,
  NewMessageEvent,
  ReactionChangedEvent,
} from '@/model/server-events';
import type { FeedSource } from '@/model/types/feed';
import type { MessageEnvelope } from '@/model/types/messages';
import { onChannelEvent, onServerEvent } from '@/session/server-events';
import { participantFromRecord } from '@/storage/conversation-detail';
import { findDeletedMessages, getMessageById, onLocalMessagesChanged } from '@/storage/messages';
import { setPostFinder } from '@/store/attachment-transfer-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useFeedFlagsStore } from '@/store/feed-flags-store';
import { removeFromViewers } from '@/store/viewer-stores';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { deleteCachedEntries } from './cache';
import {
  belongsInFeed,
  decryptContents,
  feedEnvelopes,
  listKeysOf,
  toFeedItem,
  viewFromLocal,
} from './items';
import { changeItem, type FeedChange, filterItems, insertItem } from './lists';
import { FEED_PAGE_SIZE, loadAround, reloadLists, reloadListsDebounced } from './loading';
import { deferOwnReaction } from './own-reactions';
import { sendUnsentPreferences } from './preferences';
import { decryptSourceTitle, storeSources } from './sources';
import { feedState, hasRequestInFlight, updateFeedLists, updateFeedListsThrottled } from './state';
import { isVisibleSource } from './visibility';

const log = createDevLogger('feed');

const inMessageOrder = createKeyedQueue();

/** Applies the changes to one message in order, once the message itself has been decrypted. */
function applyInOrder(messageId: string, getChange: () => Promise<FeedChange | null> | FeedChange | null) {
  // Without a list there is nothing to update: the first one loads everything.
  if (Object.keys(feedState.getState().lists).length === 0) return;
  inMessageOrder(messageId, async () => {
    const change = await rejectIfAccountChanged(Promise.resolve(getChange()));
    if (change) updateFeedListsThrottled(change);
  }).catch((error) => log('applying an event failed', { messageId, error: String(error) })); // the next load has it
}

const getSourcesRequest = perAccountAndMode(() => ({ promise: null as Promise<void> | null }));

/** Loads the authors of new posts with the newest page of the feed: their chats are not in the chat list. */
async function loadNewestSources(): Promise<void> {
  const request = getSourcesRequest();
  request.promise ??= getFeed({ limit: FEED_PAGE_SIZE })
    .then(({ conversations, users }) => storeSources(conversations, users))
    .finally(() => {
      request.promise = null;
    });
  await request.promise;
}

const findSource = (conversationId: string): FeedSource | undefined =>
  feedState.getState().conversations[conversationId];

/** Returns whether the source is loaded, along with its author. */
function isSourceLoaded(conversationId: string): boolean {
  const source = findSource(conversationId);
  return source !== undefined && (!source.feedOwnerId || source.feedOwnerId in feedState.getState().users);
}

async function loadSource({ conversationId, ...message }: MessageEnvelope): Promise<FeedSource | undefined> {
  if (isSourceLoaded(conversationId)) return findSource(conversationId);
  const chat = useConversationListStore
    .getState()
    .conversations.find((listed) => listed.conversationId === conversationId);
  if (chat) {
    const source = viewFromLocal(chat);
    if (belongsInFeed(message, source))
      await storeSources([source], source.botUserId ? [participantFromRecord(chat)] : []);
    return source;
  }
  if (!message.feedSpaceIds) return undefined; // not a post
  await loadNewestSources();
  // The response in flight may have been older than the post.
  if (!isSourceLoaded(conversationId)) await loadNewestSources();
  if (!isSourceLoaded(conversationId)) reloadListsDebounced(); // more new posts than fit on a page
  return findSource(conversationId);
}

async function toNewMessageChange(message: MessageEnvelope): Promise<FeedChange | null> {
  const source = await loadSource(message);
  if (!source || !belongsInFeed(message, source) || !isVisibleSource(source)) return null;
  const item = await toFeedItem(message, source);
  return insertItem(item, listKeysOf(item, source));
}

/** Decrypts an entry again, after an edit or when its key has arrived. */
async function decryptAgain(envelope: MessageEnvelope): Promise<FeedChange | null> {
  const source = findSource(envelope.conversationId);
  if (!source) return null;
  feedEnvelopes().set(envelope.id, envelope);
  const contents = await decryptContents(envelope, source);
  if (contents.decodeStatus !== 'decoded') return null;
  const { editedAt } = envelope;
  return changeItem(envelope.id, (item) => ({
    ...item,
    ...contents,
    poll: contents.poll ?? item.poll,
    editedAt,
  }));
}

const isInLists = (id: string) =>
  Object.values(feedState.getState().lists).some(({ items }) =>
    items.some(({ messageId }) => messageId === id),
  );

function toEditChange({ messageId, ciphertext, editedAt }: EditedMessageEvent) {
  const envelope = feedEnvelopes().get(messageId);
  if (envelope) return decryptAgain({ ...envelope, ciphertext, editedAt });
  // An entry from the cache has no envelope to decrypt, and a page in flight may contain the old text.
  if (isInLists(messageId) || hasRequestInFlight()) reloadListsDebounced();
  return null;
}

const toReactionChange = ({ messageId, userId, emoji, attachmentId = '' }: ReactionChangedEvent) => {
  const change = changeItem(messageId, (item) => {
    const others = item.reactions.filter(
      (reaction) => reaction.userId !== userId || (reaction.attachmentId ?? '') !== attachmentId,
    );
    const newReactions = emoji ? [{ userId, emoji, attachmentId: attachmentId || null }] : [];
    return { ...item, reactions: [...others, ...newReactions] };
  });
  const isDeferred =
    userId === ownUserId() &&
    deferOwnReaction(messageId, { key: attachmentId, emoji: emoji || null }, change);
  return isDeferred ? null : change;
};

const toDiscussionChange = ({ messageId, discussionConversationId, commentCount }: DiscussionChangedEvent) =>
  changeItem(messageId, (item) => ({
    ...item,
    discussionConversationId,
    discussionCommentCount: commentCount,
  }));

async function applyFeedMark({ messageId, feedAt }: FeedChangedEvent) {
  useFeedFlagsStore.getState().setFlag(messageId, Boolean(feedAt));
  if (!feedAt) return applyInOrder(messageId, () => changeItem(messageId, () => null));
  const message = await getMessageById(messageId);
  await (message ? loadAround(message.sequence) : reloadLists());
}

/** Decrypts texts and names that have been waiting for this key. */
function decryptWithNewKey(conversationId: string) {
  decryptSourceTitle(conversationId).catch((error) =>
    log('decrypting a title failed', { error: String(error) }),
  );
  const items = Object.values(feedState.getState().lists).flatMap((list) => list.items);
  const undecrypted = items.filter(
    (item) => item.conversationId === conversationId && item.decodeStatus === 'missing_session',
  );
  for (const messageId of new Set(undecrypted.map((item) => item.messageId))) {
    const envelope = feedEnvelopes().get(messageId);
    if (envelope) applyInOrder(messageId, () => decryptAgain(envelope));
  }
}

async function removeDeleted(changedIds: string[]) {
  const listedIds = changedIds.filter(isInLists);
  if (listedIds.length === 0) return;
  for (const messageId of await rejectIfAccountChanged(findDeletedMessages(listedIds)))
    updateFeedListsThrottled(removeItem(messageId));
}

/** Removes a deleted message from the lists, and its images from the viewer. */
function removeItem(messageId: string): FeedChange {
  const items = Object.values(feedState.getState().lists).flatMap((list) => list.items);
  const remaining = items.filter((item) => item.messageId !== messageId);
  removeFromViewers(
    items.flatMap(({ attachments }) => attachments),
    remaining.flatMap(({ attachments }) => attachments),
  );
  return changeItem(messageId, () => null);
}

/** Removes the entries of cleared chats, also from the lists stored on the device. */
function removeCleared(chatIds: ReadonlySet<string>) {
  updateFeedLists(filterItems(({ conversationId }) => !chatIds.has(conversationId)));
  logFailure(deleteCachedEntries(chatIds));
}

const logFailure = (promise: Promise<unknown>) => {
  // The next load catches up.
  promise.catch((error) => log('refreshing the feed failed', { error: String(error) }));
};

const findPostsWithFile = (attachmentId: string) =>
  Object.values(feedState.getState().lists)
    .flatMap(({ items }) => items)
    .filter(({ attachments }) => attachments.some((file) => file.attachmentId === attachmentId));

/** Called once, for the life of the process. */
export function subscribeToFeedEvents() {
  setPostFinder(findPostsWithFile);
  onServerEvent(
    'message.new',
    ({ message }: NewMessageEvent) => applyInOrder(message.id, () => toNewMessageChange(message)),
    'feed',
  );
  onServerEvent(
    'message.edited',
    (event) => applyInOrder(event.messageId, () => toEditChange(event)),
    'feed',
  );
  onServerEvent(
    'message.deleted',
    ({ messageId }) => applyInOrder(messageId, () => removeItem(messageId)),
    'feed',
  );
  onServerEvent(
    'message.reaction_changed',
    (event) => applyInOrder(event.messageId, () => toReactionChange(event)),
    'feed',
  );
  onServerEvent(
    'message.discussion_changed',
    (event) => applyInOrder(event.messageId, () => toDiscussionChange(event)),
    'feed',
  );
  onServerEvent('message.feed_changed', (event) => logFailure(applyFeedMark(event)), 'feed');
  onChannelEvent(
    'connected',
    () => logFailure(Promise.all([reloadLists(), sendUnsentPreferences()])),
    'feed',
  );
  onQueuedChangeRejected(reloadListsDebounced);
  onChatKeysChanged(decryptWithNewKey);
  onLocalMessagesChanged((change) => {
    if (change.messageIds) logFailure(removeDeleted(change.messageIds));
    else if (change.conversationIds && change.areCleared) removeCleared(new Set(change.conversationIds));
  });
}
