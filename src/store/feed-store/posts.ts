/** Posts that are waiting in the outbox, or were rejected. They are recognised by their audience. */
import { perAccountAndMode } from '@/core/account-store';
import { ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import { listAllUnsentPendingOutgoing, onLocalMessagesChanged } from '@/storage/messages';
import type { LocalMessagesChange } from '@/storage/types';
import { useMessageStore } from '@/store/message-store';
import { parseSendOptions } from '@/store/message-store/sending/stored-send-options';
import { toRowFromPending } from '@/store/message-store/timeline/rows';
import { createDevLogger } from '@/tools/dev-logger';
import { isDeepEqual } from '@/tools/is-deep-equal';
import { feedEnvelopes } from './items';
import { reloadLists } from './loading';
import { feedState } from './state';
import type { PendingPost } from './types';

const log = createDevLogger('feed-posts');

/** How long a sent post may take to come back as an entry before the feed is reloaded. */
const ENTRY_TIMEOUT_MS = 1000;

const getDiscardedIds = perAccountAndMode(() => new Set<string>());

async function readOutbox(): Promise<PendingPost[]> {
  const unsent = await listAllUnsentPendingOutgoing();
  return unsent.flatMap((record) => {
    const { feedAudience: audience } = parseSendOptions(record);
    const { localPendingId, conversationId } = record;
    const row = toRowFromPending(record, ownUserId());
    return audience ? [{ localPendingId, conversationId, audience, row }] : [];
  });
}

function hasEntry({ row }: PendingPost): boolean {
  const hasSameClientId = ({ clientMessageId }: { clientMessageId: string }) =>
    clientMessageId === row.clientMessageId;
  const entry = [...feedEnvelopes().values()].find(hasSameClientId);
  return (
    entry !== undefined &&
    Object.values(feedState.getState().lists).some(({ items }) =>
      items.some(({ messageId }) => messageId === entry.id),
    )
  );
}

function showPosts(posts: PendingPost[]) {
  const { pendingPosts } = feedState.getState();
  const visiblePosts = posts.filter((post) => !hasEntry(post) && !getDiscardedIds().has(post.localPendingId));
  if (!isDeepEqual(visiblePosts, pendingPosts)) feedState.setState({ pendingPosts: visiblePosts });
}

/** Sent posts keep their position until their entry arrives, so that nothing jumps. */
async function refreshPendingPosts(): Promise<void> {
  const unsent = await rejectIfAccountChanged(readOutbox());
  const { pendingPosts } = feedState.getState();
  const isUnsent = ({ localPendingId }: PendingPost) =>
    unsent.some((post) => post.localPendingId === localPendingId);
  const sent = pendingPosts
    .filter((post) => !isUnsent(post))
    .map((post) => ({ ...post, row: { ...post.row, sendStatus: 'delivered' as const } }));
  const posts = [...unsent, ...sent];
  showPosts(posts.sort((a, b) => (a.row.createdAt < b.row.createdAt ? 1 : -1)));
  // If this fails, the next load brings them.
  if (sent.length > 0) setTimeout(() => replaceSentPosts(sent).catch(() => {}), ENTRY_TIMEOUT_MS);
}

async function replaceSentPosts(sent: PendingPost[]): Promise<void> {
  const ids = new Set(sent.map(({ localPendingId }) => localPendingId));
  const wasSent = ({ localPendingId }: PendingPost) => ids.has(localPendingId);
  if (!feedState.getState().pendingPosts.some(wasSent)) return;
  await rejectIfAccountChanged(reloadLists());
  feedState.setState(({ pendingPosts }) => ({
    pendingPosts: pendingPosts.filter((post) => !wasSent(post)),
  }));
}

function concernsPosts({ conversationIds, rowKeys }: LocalMessagesChange): boolean {
  const { pendingPosts, conversations } = feedState.getState();
  if (rowKeys) return pendingPosts.some(({ row }) => rowKeys.includes(row.key));
  const isOwnFeed = (id: string) =>
    conversations[id]?.feedOwnerId === ownUserId() ||
    pendingPosts.some(({ conversationId }) => conversationId === id);
  return conversationIds?.some(isOwnFeed) ?? false;
}

export async function showPendingPosts(): Promise<void> {
  // If this fails, the next change reads it again.
  await refreshPendingPosts().catch((error) => log('reading the outbox failed', { error: String(error) }));
}

/** Called once, for the life of the process. */
export function subscribeToOutbox() {
  onLocalMessagesChanged((change) => {
    if (concernsPosts(change)) void showPendingPosts();
  });
  feedState.subscribe(({ lists, pendingPosts }, previous) => {
    if (lists !== previous.lists && pendingPosts.length > 0) showPosts(pendingPosts);
  });
}

export async function retryPost({ conversationId, localPendingId }: PendingPost): Promise<void> {
  const context = {
    conversationId,
    conversationType: 'group',
    groupStateVersion: null,
    peerUserId: null,
  } as const;
  await useMessageStore.getState().retrySend(context, localPendingId);
}

export async function discardPost({ conversationId, localPendingId }: PendingPost): Promise<void> {
  const discarded = getDiscardedIds();
  discarded.add(localPendingId);
  showPosts(feedState.getState().pendingPosts);
  try {
    await useMessageStore.getState().discardPendingMessage(conversationId, localPendingId);
  } catch (error) {
    discarded.delete(localPendingId); // it is still waiting, and would be sent unseen
    await showPendingPosts();
    throw error;
  }
}
