import { perWorld } from '@/core/account-store';
import { forThisAccount, ownUserId } from '@/core/this-account';
import { listAllUnsentPendingOutgoing, onLocalMessagesChanged } from '@/storage/messages';
import type { LocalMessagesChange } from '@/storage/types';
import { useMessageStore } from '@/store/message-store';
import { keptOptions } from '@/store/message-store/sending/kept-options';
import { toRowFromPending } from '@/store/message-store/timeline/rows';
import { createDevLogger } from '@/tools/dev-logger';
import { sameValue } from '@/tools/same-value';
import { feedEnvelopes } from './items';
import { renewLists } from './loading';
import { feedState } from './state';
import type { WaitingPost } from './types';

/** Posts that are waiting in the outbox, or were rejected. They are recognised by their audience. */

const log = createDevLogger('feed-posts');

/** How long a sent post may take to come back as an entry before the feed is reloaded. */
const RETURN_MS = 1000;

const worldDiscarded = perWorld(() => new Set<string>());

async function readOutbox(): Promise<WaitingPost[]> {
  const unsent = await listAllUnsentPendingOutgoing();
  return unsent.flatMap((record) => {
    const { feedAudience: audience } = keptOptions(record);
    const { localPendingId, conversationId } = record;
    const row = toRowFromPending(record, ownUserId());
    return audience ? [{ localPendingId, conversationId, audience, row }] : [];
  });
}

function isEntry({ row }: WaitingPost): boolean {
  const isSame = ({ clientMessageId }: { clientMessageId: string }) =>
    clientMessageId === row.clientMessageId;
  const entry = [...feedEnvelopes().values()].find(isSame);
  return (
    entry !== undefined &&
    Object.values(feedState.getState().lists).some(({ items }) =>
      items.some(({ messageId }) => messageId === entry.id),
    )
  );
}

function show(posts: WaitingPost[]) {
  const { waitingPosts } = feedState.getState();
  const shown = posts.filter((post) => !isEntry(post) && !worldDiscarded().has(post.localPendingId));
  if (!sameValue(shown, waitingPosts)) feedState.setState({ waitingPosts: shown });
}

/** Sent posts keep their place until their entry arrives, so that nothing jumps. */
async function readAgain(): Promise<void> {
  const waiting = await forThisAccount(readOutbox());
  const { waitingPosts } = feedState.getState();
  const isWaiting = ({ localPendingId }: WaitingPost) =>
    waiting.some((post) => post.localPendingId === localPendingId);
  const sent = waitingPosts
    .filter((post) => !isWaiting(post))
    .map((post) => ({ ...post, row: { ...post.row, sendStatus: 'delivered' as const } }));
  const posts = [...waiting, ...sent];
  show(posts.sort((a, b) => (a.row.createdAt < b.row.createdAt ? 1 : -1)));
  if (sent.length > 0) setTimeout(() => fetchSent(sent).catch(() => {}), RETURN_MS); // otherwise the next load brings them
}

async function fetchSent(sent: WaitingPost[]): Promise<void> {
  const ids = new Set(sent.map(({ localPendingId }) => localPendingId));
  const isLeft = ({ localPendingId }: WaitingPost) => ids.has(localPendingId);
  if (!feedState.getState().waitingPosts.some(isLeft)) return;
  await forThisAccount(renewLists());
  feedState.setState(({ waitingPosts }) => ({ waitingPosts: waitingPosts.filter((post) => !isLeft(post)) }));
}

function concernsPosts({ conversationIds, rowKeys }: LocalMessagesChange): boolean {
  const { waitingPosts, conversations } = feedState.getState();
  if (rowKeys) return waitingPosts.some(({ row }) => rowKeys.includes(row.key));
  const isOwnFeed = (id: string) =>
    conversations[id]?.feedOwnerId === ownUserId() ||
    waitingPosts.some(({ conversationId }) => conversationId === id);
  return conversationIds?.some(isOwnFeed) ?? false;
}

export async function showWaitingPosts(): Promise<void> {
  await readAgain().catch((error) => log('reading the outbox failed', { error: String(error) })); // the next change reads it again
}

/** Called once, for the life of the process. */
export function followOutbox() {
  onLocalMessagesChanged((change) => {
    if (concernsPosts(change)) void showWaitingPosts();
  });
  feedState.subscribe(({ lists, waitingPosts }, before) => {
    if (lists !== before.lists && waitingPosts.length > 0) show(waitingPosts);
  });
}

export async function retryPost({ conversationId, localPendingId }: WaitingPost): Promise<void> {
  const context = {
    conversationId,
    conversationType: 'group',
    groupStateVersion: null,
    peerUserId: null,
  } as const;
  await useMessageStore.getState().retrySend(context, localPendingId);
}

export async function discardPost({ conversationId, localPendingId }: WaitingPost): Promise<void> {
  const discarded = worldDiscarded();
  discarded.add(localPendingId);
  show(feedState.getState().waitingPosts);
  try {
    await useMessageStore.getState().discardPendingMessage(conversationId, localPendingId);
  } catch (error) {
    discarded.delete(localPendingId); // it is still waiting, and would be sent unseen
    await showWaitingPosts();
    throw error;
  }
}
