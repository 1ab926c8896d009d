import { perAccount } from '@/core/account-store';
import { oncePerBurst } from '@/core/burst';
import { accountWatch, isDecoyMode, ownUserId } from '@/core/this-account';
import { readOne } from '@/model/readers/reader';
import type { MessageEnvelope } from '@/model/types/messages';
import type { PushPreview } from '@/model/types/session';
import { isOnline } from '@/platform/network';
import { ApiError, AUTH, apiClient } from '@/session/api-client';
import { listLocalConversationIds } from '@/storage/conversations';
import { isDeviceFull } from '@/storage/db-errors';
import { listCommentsIn } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { createListeners } from '@/tools/listeners';
import { sideBySide } from '@/tools/side-by-side';
import { type InboxDelta, type InboxDeltaEntry, readInboxDelta } from './inbox-delta';
import {
  applyInboxDelta,
  applyPushPreviews,
  commitInboxBaseline,
  getLocalInboxState,
  isGone,
  listConversationsBehind,
  listConversationsLeftBehind,
  noteMissingLists,
} from './inbox-state';
import { createRetry } from './retry';

/**
 * Keeps the chat list in line with the server: asks for what has changed since the revision that the device has
 * reached. One run at a time; whoever asks meanwhile gets its result and one more pass.
 *
 * A run waits until messages are read and changed, so whoever reads or changes one never waits for a run.
 */

const log = createDevLogger('inbox-sync');

const MAX_PAGES = 10;
/** Later pages are taken even if their counts are older than what has come or was read since: in a busy hour all are. */
const MAX_OUTDATED_PAGES = 2;
const MAX_PASSES = 3;
const MAX_LATEST_PAGES = 20;
/** A chat that is taken over waits much longer than it keeps the database busy. */
const CHATS_AT_ONCE = 4;
const TAILS_AT_ONCE = 3;
/** More than a phone shows at once. */
const CHATS_ON_TOP = 16;
const LEFT_BEHIND_MAX = 20;
/** After so many failures the full lists are fetched: one page of changes that never comes would hold back all chats. */
const STUCK_AFTER = 3;

/** "skipped": nobody is signed in or no full list was taken yet. "stale": broken off, another run goes on. */
type Status = 'skipped' | 'up-to-date' | 'stale' | 'ok' | 'error';

export interface InboxSyncResult {
  status: Status;
  changed: number;
  revision: string | null;
}

export interface PeerRead {
  conversationId: string;
  userId: string;
  sequence: string;
  readAt: string;
}

export type IngestOutcome = 'skipped' | 'missing' | 'needs-tail' | 'ok';

/** What the stores above do for a sync. Each registers its part once, when it is loaded. */
const stores = {
  ingest: null as
    | ((id: string, messages: MessageEnvelope[], unread: number) => Promise<IngestOutcome>)
    | null,
  showNewest: async (_messagesByChat: MessageEnvelope[][]): Promise<boolean> => false,
  fetchTail: null as ((conversationId: string) => Promise<void>) | null,
  applyPeerReads: (_reads: PeerRead[]): void => {},
  loadUnknown: async (_conversationIds: string[]): Promise<string[]> => [],
  countUnreadMutations: (): number => 0,
  loadLists: async (): Promise<void> => {},
};

export const setInboxMessagesIngester = (ingest: NonNullable<typeof stores.ingest>) => {
  stores.ingest = ingest;
};
/** Gives chats their lines in the list before the messages are taken over. Answers whether any is new. */
export const setNewestMessagesPreviewer = (showNewest: typeof stores.showNewest) => {
  stores.showNewest = showNewest;
};
export const setInboxTailFetcher = (fetchTail: NonNullable<typeof stores.fetchTail>) => {
  stores.fetchTail = fetchTail;
};
export const setPeerReadsApplier = (applyPeerReads: typeof stores.applyPeerReads) => {
  stores.applyPeerReads = applyPeerReads;
};
/** Answers which of the chats it could load. */
export const setUnknownConversationsLoader = (loadUnknown: typeof stores.loadUnknown) => {
  stores.loadUnknown = loadUnknown;
};
/** Counts the changes of unread counts that were made here. */
export const setUnreadMutationProbe = (countUnreadMutations: typeof stores.countUnreadMutations) => {
  stores.countUnreadMutations = countUnreadMutations;
};
/** Fetches the full lists, and notes the revision of the inbox that they are from. */
export const setListsLoader = (loadLists: typeof stores.loadLists) => {
  stores.loadLists = loadLists;
};

const applied = createListeners<[conversationIds: string[], removedIds: string[]]>();

/** Told which chats may have changed on the device, and in which the user is no more, with the comments there. */
export const onInboxApplied = applied.on;

export const notifyInboxApplied = (conversationIds: string[], removedIds: string[] = []) =>
  applied.tell(conversationIds, removedIds);

const maySync = () => ownUserId() !== null && !isDecoyMode();

// Runs

type Reason = 'foreground' | 'push' | 'background-task';

const accountInbox = perAccount(() => ({
  running: null as Promise<InboxSyncResult> | null,
  runAgain: false,
  pendingHint: null as bigint | null,
  pendingPreviews: new Map<string, PushPreview>(),
  /** Whether chats were looked for whose messages the app had no time to fetch before it ended. */
  hasLookedBack: false,
  /** Runs in a row that did not get to the end. */
  failures: 0,
  /** Times in a row that a page was asked for and did not come. */
  lostPages: 0,
  pagesTaken: 0,
}));

/** Answers a function that tells whether the sync has brought a page since: that is newer than an event from before. */
export function watchInbox(): () => boolean {
  const inbox = accountInbox();
  const { pagesTaken } = inbox;
  return () => inbox.pagesTaken !== pagesTaken;
}

/** The next page of changes fails each time: the server cannot give it, or it is too much for the line. */
export const isInboxStuck = () => accountInbox().lostPages >= STUCK_AFTER;

const syncLater = createRetry(async () => {
  await runInboxSync('push');
  const inbox = await getLocalInboxState().catch(() => null);
  if ((isInboxStuck() || inbox?.needsFullSync) && isOnline()) await stores.loadLists();
});
type Inbox = ReturnType<typeof accountInbox>;

/** `hint` is a revision that the inbox is known to have: without a newer one there is nothing to ask for. */
export function runInboxSync(
  reason: Reason,
  hint?: string,
  previews: PushPreview[] = [],
): Promise<InboxSyncResult> {
  const inbox = accountInbox();
  for (const preview of previews) {
    const held = inbox.pendingPreviews.get(preview.conversationId);
    if (!held || preview.sentAt >= held.sentAt) inbox.pendingPreviews.set(preview.conversationId, preview);
  }
  if (hint && /^\d+$/.test(hint) && (inbox.pendingHint === null || BigInt(hint) > inbox.pendingHint)) {
    inbox.pendingHint = BigInt(hint);
  }
  if (inbox.running) inbox.runAgain = true;
  else inbox.running = run(inbox, reason);
  return inbox.running;
}

/** For the events that tell of changes: in a burst of messages each of them has one. */
export const followInbox = oncePerBurst(() => runInboxSync('push'));

/** What the passes of a run have found, also when the last one broke off. */
interface Found {
  changed: number;
  revision: string | null;
  /** By id, whether the chat was removed. */
  chats: Map<string, boolean>;
  /** Chats whose newest messages have to be fetched. */
  tails: Set<string>;
}

async function run(inbox: Inbox, reason: Reason): Promise<InboxSyncResult> {
  const isSameAccount = accountWatch();
  const found: Found = { changed: 0, revision: null, chats: new Map(), tails: new Set() };
  let status: Status = 'skipped';
  try {
    for (let pass = 0; pass < MAX_PASSES; pass++) {
      inbox.runAgain = false;
      const { pendingHint, pendingPreviews } = inbox;
      inbox.pendingHint = null;
      inbox.pendingPreviews = new Map();
      await showPreviews([...pendingPreviews.values()]);
      status = await runPass(inbox, reason, pendingHint, found);
      // The next person has a run of his own.
      if (inbox !== accountInbox()) return { status, changed: found.changed, revision: found.revision };
      if (status === 'error' || !(inbox.runAgain || status === 'stale')) break;
    }
  } finally {
    // First of all: whoever asks from now on needs a run of his own.
    inbox.running = null;
  }
  if (status === 'error' || status === 'stale') syncLater(inbox.failures++);
  else inbox.failures = 0;
  // Whoever asked during the last pass knows of something that is not here yet.
  if (inbox.runAgain && status !== 'error') void runInboxSync(reason);
  const { chats, tails, revision } = found;
  const changed = found.changed + tails.size;
  const removed = await withComments([...chats].flatMap(([id, isRemoved]) => (isRemoved ? [id] : [])));
  if (inbox !== accountInbox()) return { status, changed, revision };
  // A removed chat may have left the device before.
  if (changed > 0 || removed.length > 0) notifyInboxApplied([...chats.keys()], removed);
  // The messages themselves come last: some chats have missed many.
  await sideBySide([...tails], TAILS_AT_ONCE, async (id) => {
    if (isSameAccount()) await stores.fetchTail?.(id).catch(() => {}); // opening the chat fetches it, too
  });
  return { status, changed, revision };
}

/** The inbox names no comments: they go with the chat of their post. */
async function withComments(chatIds: string[]): Promise<string[]> {
  if (chatIds.length === 0) return chatIds;
  try {
    return [...chatIds, ...(await listCommentsIn(chatIds))];
  } catch (error) {
    log('comments of left chats not looked for (non-fatal)', { error: String(error) });
    return chatIds;
  }
}

async function showPreviews(previews: PushPreview[]) {
  if (previews.length === 0 || !maySync()) return;
  try {
    if ((await applyPushPreviews(previews)) === 0) return;
    notifyInboxApplied(previews.map(({ conversationId }) => conversationId));
  } catch (error) {
    log('previews not written (non-fatal)', { error: String(error) });
  }
}

// One pass

async function runPass(inbox: Inbox, reason: string, hint: bigint | null, found: Found): Promise<Status> {
  const isSameAccount = accountWatch();
  /** Of every chat its latest state, as far as it has been applied. */
  const entries = new Map<string, InboxDeltaEntry>();
  const lookingBack = findLeftBehind(inbox); // asked before the first page changes what it finds
  let status: Status;
  try {
    status = await applyPages(inbox, hint, entries, found, isSameAccount);
  } catch (error) {
    log('pass failed', { reason, status: error instanceof ApiError ? error.status : 'network' });
    status = 'error';
  }
  // What was applied before a pass broke off needs its messages, too.
  const applied = [...entries.values()];
  const leftBehind = await lookingBack;
  await applyContent(applied, found, isSameAccount);
  if (status === 'ok' || status === 'up-to-date') {
    for (const conversationId of leftBehind) {
      found.chats.set(conversationId, found.chats.get(conversationId) ?? false);
      found.tails.add(conversationId);
    }
  } else if (leftBehind.length > 0) {
    inbox.hasLookedBack = false;
  }
  return status;
}

/**
 * The revision is stored before the messages. Should the app end in between, no later page of changes names these chats
 * again, so the next run of the app looks for them, once.
 */
async function findLeftBehind(inbox: Inbox): Promise<string[]> {
  if (inbox.hasLookedBack || !maySync()) return [];
  inbox.hasLookedBack = true;
  try {
    return await listConversationsLeftBehind(LEFT_BEHIND_MAX);
  } catch (error) {
    log('chats left behind not looked for (non-fatal)', { error: String(error) });
    return [];
  }
}

async function applyPages(
  inbox: Inbox,
  hint: bigint | null,
  entries: Map<string, InboxDeltaEntry>,
  found: Found,
  isSameAccount: () => boolean,
): Promise<Status> {
  if (!maySync()) return 'skipped';
  const { revision: stored } = await getLocalInboxState();
  if (stored === null) return 'skipped';
  found.revision = stored;
  if (hint !== null && hint <= BigInt(stored)) return 'up-to-date';

  for (let page = 0; page < MAX_PAGES; page++) {
    const mutationsBefore = stores.countUnreadMutations();
    const isOutdated = () => page < MAX_OUTDATED_PAGES && stores.countUnreadMutations() !== mutationsBefore;
    inbox.lostPages += 1;
    const delta = await fetchDelta(found.revision, 'last,unread');
    inbox.lostPages = 0;
    if (!isSameAccount()) return 'stale';
    if (isOutdated()) continue;
    inbox.pagesTaken += 1;
    const changed = await applyPage(delta, isSameAccount);
    if (changed === null || !isSameAccount()) return 'stale';
    found.changed += changed;
    found.revision = delta.revision;
    for (const entry of delta.conversations) {
      found.chats.set(entry.conversationId, entry.removed === true);
      if (entry.removed) entries.delete(entry.conversationId);
      else entries.set(entry.conversationId, entry);
    }
    tellPeerReads(delta.conversations);
    const shown = showNewest(delta.conversations); // while the next page is under way
    if (delta.hasMore || isOutdated()) continue;
    await shown;
    return 'ok';
  }
  return 'stale';
}

async function fetchDelta(since: string, include: string): Promise<InboxDelta> {
  const path = `/inbox/delta?since=${since}&include=${encodeURIComponent(include)}`;
  return readOne(await apiClient.get(path, AUTH), readInboxDelta);
}

/** The number of changes; null when the device is already further on. */
async function applyPage(delta: InboxDelta, isSameAccount: () => boolean): Promise<number | null> {
  const first = await applyInboxDelta(delta).catch(async (error) => {
    if (isDeviceFull(error)) await showWithoutRoom(delta.conversations);
    throw error;
  });
  if (!first.applied) return null;
  const missing = [...first.unknownConversationIds, ...first.outdatedConversationIds];
  if (missing.length === 0) return first.changed;
  const loaded = await stores.loadUnknown(missing).catch((): string[] => []);
  if (!isSameAccount()) return null;
  if (missing.some((id) => !loaded.includes(id))) {
    await noteMissingLists(); // no later page tells of them again
    syncLater(0);
  }
  if (loaded.length === 0) return first.changed;
  const second = await applyInboxDelta(delta);
  return (second.applied ? second : first).changed + loaded.length;
}

/** The device is full: the list shows what has changed all the same. */
async function showWithoutRoom(entries: InboxDeltaEntry[]) {
  const known = await listLocalConversationIds();
  const listed = entries.filter((entry) => !isGone(entry));
  const unknown = listed.filter(({ conversationId }) => !known.has(conversationId));
  await stores.loadUnknown(unknown.map(({ conversationId }) => conversationId));
  await showNewest(listed);
}

function tellPeerReads(entries: InboxDeltaEntry[]) {
  const reads = entries.flatMap(({ conversationId, removed, peerRead }) =>
    peerRead && !removed ? [{ conversationId, ...peerRead }] : [],
  );
  if (reads.length > 0) stores.applyPeerReads(reads);
}

/** The list is right at once, however long it takes to store all that was written. */
async function showNewest(entries: InboxDeltaEntry[]) {
  const messagesByChat = entries.flatMap(({ messages }) => (messages?.length ? [messages] : []));
  if (messagesByChat.length === 0) return;
  try {
    const isNews = await stores.showNewest(messagesByChat);
    if (isNews) notifyInboxApplied(entries.map(({ conversationId }) => conversationId));
  } catch (error) {
    log('newest messages not shown yet (non-fatal)', { error: String(error) });
  }
}

function newestFirst(a: InboxDeltaEntry, b: InboxDeltaEntry) {
  const [first, second] = [a.lastMessageAt ?? '', b.lastMessageAt ?? ''];
  return first < second ? 1 : first > second ? -1 : 0;
}

/** Hands over the messages that came along, and finds the chats that lack their newest ones. */
async function applyContent(entries: InboxDeltaEntry[], found: Found, isSameAccount: () => boolean) {
  if (entries.length === 0) return;
  await sideBySide(entries.sort(newestFirst), CHATS_AT_ONCE, async (entry) => {
    if (!isSameAccount() || !entry.messages) return;
    const outcome = await ingest(entry);
    if (outcome === 'ok') found.changed += 1;
    else if (outcome === 'needs-tail') found.tails.add(entry.conversationId);
  });
  if (!isSameAccount()) return;
  try {
    // A long message may have found no room in the answer.
    const behind = await listConversationsBehind(entries.filter(({ messages }) => !messages?.length));
    for (const conversationId of behind) found.tails.add(conversationId);
  } catch (error) {
    log('missing messages not looked for (non-fatal)', { error: String(error) });
  }
}

async function ingest({ conversationId, messages, unreadCount }: InboxDeltaEntry): Promise<IngestOutcome> {
  if (!stores.ingest || !messages) return 'skipped';
  try {
    return await stores.ingest(conversationId, messages, unreadCount);
  } catch (error) {
    log('messages not taken (non-fatal)', { error: String(error) });
    return 'needs-tail';
  }
}

// For the full list

/** The newest messages of every chat as the server tells them; null when it does not. */
export async function fetchLatestEntries(): Promise<InboxDeltaEntry[] | null> {
  if (!maySync()) return [];
  const isSameAccount = accountWatch();
  const entries: InboxDeltaEntry[] = [];
  try {
    let since = '0';
    for (let page = 0; page < MAX_LATEST_PAGES; page++) {
      const delta = await fetchDelta(since, 'last');
      if (!isSameAccount()) return [];
      entries.push(...delta.conversations.filter(({ removed }) => !removed));
      since = delta.revision;
      if (!delta.hasMore) break;
    }
    return entries[0] && !entries[0].messages ? null : entries;
  } catch (error) {
    log('latest messages not fetched (non-fatal)', { error: String(error) });
    return null;
  }
}

/**
 * Answers the chats that have their newest messages now. Hundreds take a while, and drawing the list anew for each would
 * take ten times as long: it shows those on top first, and then twice as many each time.
 */
export async function takeLatestEntries(entries: InboxDeltaEntry[]): Promise<Set<string>> {
  const ids = new Set<string>();
  const isSameAccount = accountWatch();
  tellPeerReads(entries);
  entries.sort((a, b) => Number(b.pinned) - Number(a.pinned) || newestFirst(a, b));
  const taken: string[] = [];
  let enough = CHATS_ON_TOP;
  const showTaken = () => isSameAccount() && notifyInboxApplied(taken.splice(0));
  await sideBySide(entries, CHATS_AT_ONCE, async (entry) => {
    if (isSameAccount() && (await ingest(entry)) === 'ok') ids.add(entry.conversationId);
    if (taken.push(entry.conversationId) < enough) return;
    enough *= 2;
    showTaken();
  });
  showTaken();
  return ids;
}

/**
 * The revision from which the device asks for changes once it has the full lists; null when it just goes on. The lists lack
 * the last messages, so it is the device's own one; without one, or when its next page never comes, the server's present one.
 * To be asked for before the lists: what changes while they are read is then told again.
 */
export async function fetchInboxBaselineIfNeeded(): Promise<string | null> {
  try {
    const { revision, needsFullSync } = await getLocalInboxState();
    if (revision !== null && !isInboxStuck()) return needsFullSync ? revision : null;
    return readOne(await apiClient.get('/inbox/delta', AUTH), readInboxDelta).revision;
  } catch {
    return null; // the next full sync asks again
  }
}

/** From here on there are deltas. Until the newest messages are here as well, the next start fetches all anew. */
export async function commitFullSyncBaseline(revision: string | null, hasMessages: boolean): Promise<void> {
  if (revision === null) return;
  try {
    await commitInboxBaseline(revision, !hasMessages);
  } catch (error) {
    log('baseline not committed (non-fatal)', { error: String(error) });
  }
}
