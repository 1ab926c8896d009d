/**
 * Keeps the chat list in sync with the server: fetches what has changed since the revision that the device
 * has reached. Only one run at a time: callers during a run share its result, and it makes one more pass.
 *
 * A run waits until new messages and changes to messages have been processed, so processing them must never
 * wait for a run.
 */
import { perAccount } from '@/core/account-store';
import { AccountChangedError, createAccountCheck, isDecoyMode, ownUserId } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { parseOne } from '@/model/parsers/parser';
import type { MessageEnvelope } from '@/model/types/messages';
import type { PushPreview } from '@/model/types/session';
import { isOnline } from '@/platform/network';
import { ApiError, AUTH, apiClient, fallbackIfRefused } from '@/session/api-client';
import { onBackOnline } from '@/session/server-events';
import { listLocalConversationIds } from '@/storage/conversations';
import { isDeviceFullError } from '@/storage/db-errors';
import { listCommentChats } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { isOver } from '@/tools/is-over';
import { createListeners } from '@/tools/listeners';
import { type InboxDelta, type InboxDeltaEntry, parseInboxDelta } from './inbox-delta';
import {
  applyInboxDelta,
  applyPushPreviews,
  commitInboxBaseline,
  getLocalInboxState,
  isRemovedFromList,
  listChatsMissingLastMessage,
  listConversationsBehind,
  listInterruptedChats,
  markFullSyncNeeded,
  markIngested,
} from './inbox-state';
import { createRetry, getRetryDelay } from './retry';

const log = createDevLogger('inbox-sync');

const MAX_PAGES = 10;
/**
 * A page is outdated if messages were read or received while it was being fetched: its unread counts are
 * older than those on the device. Only the first pages are discarded for that: in a busy hour, it happens to
 * every page, and none would be applied.
 */
const MAX_OUTDATED_PAGES = 2;
const MAX_PASSES = 3;
const MAX_LATEST_PAGES = 20;
/** Ingesting a chat is mostly waiting; it keeps the database busy only briefly. */
const MAX_PARALLEL_CHATS = 4;
/** More than a phone displays at once. */
const FIRST_BATCH_SIZE = 16;
const MAX_INTERRUPTED_CHATS = 20;
/**
 * After this many failures the full lists are fetched: a single page of changes that never arrives would
 * block all chats.
 */
const STUCK_AFTER_FAILURES = 3;
/** The full lists can be large, and do not help if the server sends no changes at all. */
const MAX_LISTS_PAUSE_MS = 600_000;

/**
 * "skipped": no one is signed in, or there is no full list yet. "stale": interrupted, another run continues.
 */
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

/** "missing": the device lacks the chat. "needs-tail": the chat's newest messages have to be fetched. */
export type IngestOutcome = 'skipped' | 'missing' | 'needs-tail' | 'ok';

/** Callbacks into the stores. Each store registers its own when it is loaded. */
const stores = {
  ingest: null as
    | ((id: string, messages: MessageEnvelope[], unread: number) => Promise<IngestOutcome>)
    | null,
  showNewest: async (_messagesByChat: MessageEnvelope[][]): Promise<boolean> => false,
  fetchTail: async (_conversationId: string): Promise<void> => {},
  applyPeerReads: (_reads: PeerRead[]): void => {},
  loadChats: async (_conversationIds: string[]): Promise<string[]> => [],
  countUnreadMutations: (): number => 0,
  loadLists: async (_options: { full: boolean }): Promise<void> => {},
};

export const setInboxMessagesIngester = (ingest: NonNullable<typeof stores.ingest>) => {
  stores.ingest = ingest;
};
/**
 * Updates the previews in the chat list before the messages are ingested. Resolves with whether any is new.
 */
export const setNewestMessagesPreviewer = (showNewest: typeof stores.showNewest) => {
  stores.showNewest = showNewest;
};
/** Fetches and stores a chat's newest messages. Rejects if that fails. */
export const setInboxTailFetcher = (fetchTail: typeof stores.fetchTail) => {
  stores.fetchTail = fetchTail;
};
export const setPeerReadsApplier = (applyPeerReads: typeof stores.applyPeerReads) => {
  stores.applyPeerReads = applyPeerReads;
};
/** Loads chats that are missing or outdated on the device. Resolves with those that could be loaded. */
export const setUnknownConversationsLoader = (loadChats: typeof stores.loadChats) => {
  stores.loadChats = loadChats;
};
/** Counts local changes of unread counts. */
export const setUnreadMutationProbe = (countUnreadMutations: typeof stores.countUnreadMutations) => {
  stores.countUnreadMutations = countUnreadMutations;
};
/** Fetches the full lists and records the inbox revision they are from. */
export const setListsLoader = (loadLists: typeof stores.loadLists) => {
  stores.loadLists = loadLists;
};

const appliedListeners = createListeners<[conversationIds: string[], removedIds: string[]]>();

/**
 * Reports the chats that may have changed on the device, and those the user is no longer in, with their
 * comments.
 */
export const onInboxApplied = appliedListeners.on;

export const notifyInboxApplied = (conversationIds: string[], removedIds: string[] = []) =>
  appliedListeners.emit(conversationIds, removedIds);

const canSync = () => ownUserId() !== null && !isDecoyMode();

// Runs

type Reason = 'foreground' | 'push' | 'background-task';

const accountInbox = perAccount(() => ({
  running: null as Promise<InboxSyncResult> | null,
  shouldRunAgain: false,
  pendingHint: null as bigint | null,
  pendingPreviews: new Map<string, PushPreview>(),
  /** Whether the sync has looked for chats whose messages were not fetched before the app last closed. */
  hasCheckedForGaps: false,
  /** Some chats could not be loaded since the full lists were last requested. */
  lacksChats: false,
  /** Chats whose newest messages could not be fetched. */
  failedTails: new Set<string>(),
  /** Chats whose newest messages did not fit on the device. */
  unstoredTails: new Set<string>(),
  /** Consecutive times that some could not be fetched. */
  failedTailFetches: 0,
  /** Consecutive runs that did not finish. */
  failures: 0,
  /** Consecutive page requests that failed. */
  failedPageRequests: 0,
  /** How often the full lists were fetched because of that, and when they last were. */
  listLoads: 0,
  listsLoadedAt: 0,
  receivedPages: 0,
}));

/**
 * Returns a function that reports whether the sync has received a page since this call. Such a page is newer
 * than any earlier event.
 */
export function createInboxPageCheck(): () => boolean {
  const inbox = accountInbox();
  const { receivedPages } = inbox;
  return () => inbox.receivedPages !== receivedPages;
}

/**
 * Returns whether the next page of changes keeps failing: the server cannot deliver it, or it is too large
 * for the connection.
 */
export const isInboxStuck = () => accountInbox().failedPageRequests >= STUCK_AFTER_FAILURES;

const syncLater = createRetry(async () => {
  await runInboxSync('push');
  const inbox = await getLocalInboxState().catch(() => null);
  const isStuck = isInboxStuck();
  // Joins a running full sync, unless that has to skip the page.
  if (isOnline() && (isStuck ? areListsDue() : inbox?.needsFullSync))
    await stores.loadLists({ full: isStuck });
});

function areListsDue(): boolean {
  const inbox = accountInbox();
  if (!isOver(inbox.listsLoadedAt, getRetryDelay(inbox.listLoads, MAX_LISTS_PAUSE_MS))) return false;
  inbox.listLoads += 1;
  inbox.listsLoadedAt = Date.now();
  return true;
}

type Inbox = ReturnType<typeof accountInbox>;

/**
 * `hint` is a revision that the inbox is known to have reached: if the device has it, there is nothing to
 * fetch.
 */
export function runInboxSync(
  reason: Reason,
  hint?: string,
  previews: PushPreview[] = [],
): Promise<InboxSyncResult> {
  const inbox = accountInbox();
  for (const preview of previews) {
    const existing = inbox.pendingPreviews.get(preview.conversationId);
    if (!existing || preview.sentAt >= existing.sentAt)
      inbox.pendingPreviews.set(preview.conversationId, preview);
  }
  if (hint && /^\d+$/.test(hint) && (inbox.pendingHint === null || BigInt(hint) > inbox.pendingHint)) {
    inbox.pendingHint = BigInt(hint);
  }
  if (inbox.running) inbox.shouldRunAgain = true;
  else inbox.running = run(inbox, reason);
  return inbox.running;
}

/** For events that report changes: in a burst, every message triggers one. */
export const runInboxSyncDebounced = debouncePerAccount(() => runInboxSync('push'));

/** What the passes of a run have found, even if the last one was interrupted. */
interface SyncProgress {
  changed: number;
  revision: string | null;
  /** By id, whether the chat was removed. */
  chats: Map<string, boolean>;
  /** Chats whose newest messages still have to be fetched. */
  tails: Set<string>;
  /** The last pass could not store a page. */
  isDeviceFull?: boolean;
}

async function run(inbox: Inbox, reason: Reason): Promise<InboxSyncResult> {
  const isSameAccount = createAccountCheck();
  const progress: SyncProgress = { changed: 0, revision: null, chats: new Map(), tails: new Set() };
  let status: Status = 'skipped';
  try {
    for (let pass = 0; pass < MAX_PASSES; pass++) {
      inbox.shouldRunAgain = false;
      const { pendingHint, pendingPreviews } = inbox;
      inbox.pendingHint = null;
      inbox.pendingPreviews = new Map();
      await showPreviews([...pendingPreviews.values()]);
      status = await runPass(inbox, reason, pendingHint, progress);
      // The next user has their own run.
      if (inbox !== accountInbox()) return { status, changed: progress.changed, revision: progress.revision };
      const needsAnotherPass = status === 'stale' || (status !== 'error' && inbox.shouldRunAgain);
      if (!needsAnotherPass) break;
    }
  } finally {
    // Must come first: any call from now on needs a new run.
    inbox.running = null;
  }
  if (status !== 'error' && status !== 'stale') inbox.failures = 0;
  // A full device would download the same page again and again. It tries again after the next change, or when
  // the user returns to the app.
  else if (!progress.isDeviceFull || inbox.shouldRunAgain) syncLater(inbox.failures++);
  // A call during the last pass was for a change that the pass may have missed.
  if (inbox.shouldRunAgain && status !== 'error') void runInboxSync(reason);
  const { chats, tails, revision } = progress;
  const changed = progress.changed + tails.size;
  const removedChatIds = [...chats.keys()].filter((id) => chats.get(id));
  const removedIds = await addCommentChats(removedChatIds);
  if (inbox !== accountInbox()) return { status, changed, revision };
  // A removed chat may have been deleted from the device earlier.
  if (changed > 0 || removedIds.length > 0) notifyInboxApplied([...chats.keys()], removedIds);
  // The messages themselves come last: some chats have missed many.
  await fetchTails([...tails], isSameAccount);
  return { status, changed, revision };
}

/**
 * Fetches the newest messages of these chats. Those that fail are fetched again after a pause, or as soon as the
 * connection is back.
 */
export async function fetchTails(chatIds: string[], isSameAccount = createAccountCheck()): Promise<void> {
  if (chatIds.length === 0) return;
  const inbox = accountInbox();
  await tryTails(inbox, chatIds, isSameAccount);
  if (inbox === accountInbox()) scheduleTailRetry(inbox);
}

/** Returns whether any could be fetched. */
async function tryTails(inbox: Inbox, chatIds: string[], isSameAccount: () => boolean): Promise<boolean> {
  let hasFetched = false;
  await forEachConcurrent(chatIds, MAX_PARALLEL_CHATS, async (id) => {
    try {
      if (!isSameAccount()) throw new AccountChangedError();
      await fallbackIfRefused(stores.fetchTail(id), null); // would be refused again
      if (isSameAccount()) await markIngested(id);
      hasFetched = true;
    } catch (error) {
      log('fetching the newest messages failed, will retry', { error: String(error) });
      // A full device would download them again and again. It waits until it reconnects.
      const failed = isDeviceFullError(error) ? inbox.unstoredTails : inbox.failedTails;
      failed.add(id);
    }
  });
  return hasFetched;
}

/** A few at a time, longest waiting first: if all fail, the server probably fails for the others, too. */
async function retryTails() {
  const inbox = accountInbox();
  const isSameAccount = createAccountCheck();
  let canContinue = !isDecoyMode();
  while (canContinue && inbox.failedTails.size > 0) {
    const chatIds = [...inbox.failedTails].slice(0, MAX_PARALLEL_CHATS);
    for (const id of chatIds) inbox.failedTails.delete(id);
    canContinue = await tryTails(inbox, chatIds, isSameAccount);
  }
  if (inbox === accountInbox()) scheduleTailRetry(inbox);
}

function scheduleTailRetry(inbox: Inbox) {
  if (inbox.failedTails.size > 0) retryTailsLater(inbox.failedTailFetches++);
  else inbox.failedTailFetches = 0;
}

const retryTailsLater = createRetry(retryTails);
onBackOnline(() => {
  const { failedTails, unstoredTails } = accountInbox();
  for (const id of unstoredTails) failedTails.add(id);
  unstoredTails.clear();
  return retryTails();
});

/** Adds the comments in these chats, which the inbox does not list. */
async function addCommentChats(chatIds: string[]): Promise<string[]> {
  if (chatIds.length === 0) return chatIds;
  try {
    return [...chatIds, ...(await listCommentChats(chatIds))];
  } catch (error) {
    log('looking for comments of removed chats failed (non-fatal)', { error: String(error) });
    return chatIds;
  }
}

async function showPreviews(previews: PushPreview[]) {
  if (previews.length === 0 || !canSync()) return;
  try {
    if ((await applyPushPreviews(previews)) === 0) return;
    notifyInboxApplied(previews.map(({ conversationId }) => conversationId));
  } catch (error) {
    log('storing previews failed (non-fatal)', { error: String(error) });
  }
}

// One pass

async function runPass(
  inbox: Inbox,
  reason: string,
  hint: bigint | null,
  progress: SyncProgress,
): Promise<Status> {
  const isSameAccount = createAccountCheck();
  /** The latest state of every chat, as far as it has been applied. */
  const entries = new Map<string, InboxDeltaEntry>();
  // Queried before the first page changes the result.
  const interruptedChatsSearch = findInterruptedChats(inbox);
  let status: Status;
  try {
    status = await applyPages(inbox, hint, entries, progress, isSameAccount);
  } catch (error) {
    log('sync pass failed', { reason, status: error instanceof ApiError ? error.status : 'network' });
    status = 'error';
    progress.isDeviceFull = isDeviceFullError(error);
  }
  // Changes applied before the pass was interrupted need their messages, too.
  const appliedEntries = [...entries.values()];
  const interruptedChatIds = await interruptedChatsSearch;
  await applyContent(appliedEntries, progress, isSameAccount);
  if (status === 'ok' || status === 'up-to-date') {
    for (const conversationId of interruptedChatIds) {
      progress.chats.set(conversationId, progress.chats.get(conversationId) ?? false);
      progress.tails.add(conversationId);
    }
  } else if (interruptedChatIds.length > 0) {
    inbox.hasCheckedForGaps = false;
  }
  return status;
}

/**
 * Finds chats whose messages are missing because the app was closed during a sync. The revision is stored
 * before the messages, so no later page of changes mentions these chats again. Runs once per start of the
 * app.
 */
async function findInterruptedChats(inbox: Inbox): Promise<string[]> {
  if (inbox.hasCheckedForGaps || !canSync()) return [];
  inbox.hasCheckedForGaps = true;
  try {
    const chatIds = await Promise.all([
      listInterruptedChats(MAX_INTERRUPTED_CHATS),
      listChatsMissingLastMessage(MAX_INTERRUPTED_CHATS),
    ]);
    return [...new Set(chatIds.flat())];
  } catch (error) {
    log('looking for chats left behind failed (non-fatal)', { error: String(error) });
    return [];
  }
}

async function applyPages(
  inbox: Inbox,
  hint: bigint | null,
  entries: Map<string, InboxDeltaEntry>,
  progress: SyncProgress,
  isSameAccount: () => boolean,
): Promise<Status> {
  if (!canSync()) return 'skipped';
  const { revision: stored } = await getLocalInboxState();
  if (stored === null) return 'skipped';
  progress.revision = stored;
  if (hint !== null && hint <= BigInt(stored)) return 'up-to-date';

  for (let page = 0; page < MAX_PAGES; page++) {
    const mutationsBefore = stores.countUnreadMutations();
    const isOutdated = () => page < MAX_OUTDATED_PAGES && stores.countUnreadMutations() !== mutationsBefore;
    inbox.failedPageRequests += 1;
    const delta = await fetchDelta(progress.revision, 'last,unread');
    inbox.failedPageRequests = 0;
    inbox.listLoads = 0;
    if (!isSameAccount()) return 'stale';
    if (isOutdated()) continue;
    inbox.receivedPages += 1;
    const changed = await applyPage(delta, isSameAccount);
    if (changed === null || !isSameAccount()) return 'stale';
    progress.changed += changed;
    const hasNextPage = delta.hasMore && delta.revision !== progress.revision;
    progress.revision = delta.revision;
    for (const entry of delta.conversations) {
      progress.chats.set(entry.conversationId, entry.removed === true);
      if (entry.removed) entries.delete(entry.conversationId);
      else entries.set(entry.conversationId, entry);
    }
    reportPeerReads(delta.conversations);
    const listUpdate = showNewest(delta.conversations); // runs while the next page is being fetched
    if (hasNextPage || isOutdated()) continue;
    await listUpdate;
    return 'ok';
  }
  return 'stale';
}

async function fetchDelta(since: string, include: string): Promise<InboxDelta> {
  const path = `/inbox/delta?since=${since}&include=${encodeURIComponent(include)}`;
  return parseOne(await apiClient.get(path, AUTH), parseInboxDelta);
}

/** Returns the number of changes; null if the device is already ahead. */
async function applyPage(delta: InboxDelta, isSameAccount: () => boolean): Promise<number | null> {
  const firstResult = await applyInboxDelta(delta).catch(async (error) => {
    if (isDeviceFullError(error)) await showWithoutStoring(delta.conversations);
    throw error;
  });
  if (!firstResult.applied) return null;
  const idsToLoad = [...firstResult.unknownConversationIds, ...firstResult.outdatedConversationIds];
  if (idsToLoad.length === 0) return firstResult.changed;
  const loadedIds = await stores.loadChats(idsToLoad).catch((): string[] => []);
  if (!isSameAccount()) return null;
  if (idsToLoad.some((id) => !loadedIds.includes(id))) {
    accountInbox().lacksChats = true;
    await markFullSyncNeeded(); // no later page mentions them again
    syncLater(0);
  }
  if (loadedIds.length === 0) return firstResult.changed;
  const secondResult = await applyInboxDelta(delta); // includes the chats that were just loaded
  return (secondResult.applied ? secondResult : firstResult).changed + loadedIds.length;
}

/** Shows the changes in the list although the device is full. */
async function showWithoutStoring(entries: InboxDeltaEntry[]) {
  const storedIds = await listLocalConversationIds();
  const listedEntries = entries.filter((entry) => !isRemovedFromList(entry));
  const listedIds = listedEntries.map(({ conversationId }) => conversationId);
  await stores.loadChats(listedIds.filter((id) => !storedIds.has(id)));
  await showNewest(listedEntries);
}

function reportPeerReads(entries: InboxDeltaEntry[]) {
  const reads = entries.flatMap(({ conversationId, removed, peerRead }) =>
    peerRead && !removed ? [{ conversationId, ...peerRead }] : [],
  );
  if (reads.length > 0) stores.applyPeerReads(reads);
}

/** Updates the list immediately, however long it takes to store all the messages. */
async function showNewest(entries: InboxDeltaEntry[]) {
  const messagesByChat = entries.flatMap(({ messages }) => (messages?.length ? [messages] : []));
  if (messagesByChat.length === 0) return;
  try {
    const hasNewMessages = await stores.showNewest(messagesByChat);
    if (hasNewMessages) notifyInboxApplied(entries.map(({ conversationId }) => conversationId));
  } catch (error) {
    log('showing the newest messages failed (non-fatal)', { error: String(error) });
  }
}

function newestFirst(a: InboxDeltaEntry, b: InboxDeltaEntry) {
  const [first, second] = [a.lastMessageAt ?? '', b.lastMessageAt ?? ''];
  if (first === second) return 0;
  return first < second ? 1 : -1;
}

/** Ingests the messages that came with the entries, and finds the chats that lack their newest ones. */
async function applyContent(
  entries: InboxDeltaEntry[],
  progress: SyncProgress,
  isSameAccount: () => boolean,
) {
  if (entries.length === 0) return;
  await forEachConcurrent(entries.sort(newestFirst), MAX_PARALLEL_CHATS, async (entry) => {
    if (!isSameAccount() || !entry.messages) return;
    const outcome = await ingest(entry);
    if (outcome === 'ok') progress.changed += 1;
    else if (outcome === 'needs-tail') progress.tails.add(entry.conversationId);
  });
  if (!isSameAccount()) return;
  try {
    // A long message may not have fitted into the response.
    const behind = await listConversationsBehind(entries.filter(({ messages }) => !messages?.length));
    for (const conversationId of behind) progress.tails.add(conversationId);
  } catch (error) {
    log('looking for missing messages failed (non-fatal)', { error: String(error) });
  }
}

async function ingest({ conversationId, messages, unreadCount }: InboxDeltaEntry): Promise<IngestOutcome> {
  if (!stores.ingest || !messages) return 'skipped';
  try {
    const outcome = await stores.ingest(conversationId, messages, unreadCount);
    if (outcome !== 'needs-tail') await markIngested(conversationId);
    return outcome;
  } catch (error) {
    log('storing messages failed (non-fatal)', { error: String(error) });
    return 'needs-tail';
  }
}

// For the full list

/** Returns the newest messages of every chat from the server; null if it does not send them. */
export async function fetchLatestEntries(): Promise<InboxDeltaEntry[] | null> {
  if (!canSync()) return [];
  const isSameAccount = createAccountCheck();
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
    const lacksMessages = entries.length > 0 && !entries[0]!.messages;
    return lacksMessages ? null : entries;
  } catch (error) {
    log('fetching the latest messages failed (non-fatal)', { error: String(error) });
    return null;
  }
}

/**
 * Ingests the newest messages and returns the chats that now have them. Hundreds take a while, and
 * re-rendering the list for each would take ten times as long: it is updated after the top chats, and then
 * after twice as many each time.
 */
export async function ingestLatestEntries(entries: InboxDeltaEntry[]): Promise<Set<string>> {
  const ingestedIds = new Set<string>();
  const isSameAccount = createAccountCheck();
  reportPeerReads(entries);
  entries.sort((a, b) => Number(b.pinned) - Number(a.pinned) || newestFirst(a, b));
  const processed: string[] = [];
  let batchSize = FIRST_BATCH_SIZE;
  const notifyProcessed = () => isSameAccount() && notifyInboxApplied(processed.splice(0));
  await forEachConcurrent(entries, MAX_PARALLEL_CHATS, async (entry) => {
    if (isSameAccount() && (await ingest(entry)) === 'ok') ingestedIds.add(entry.conversationId);
    processed.push(entry.conversationId);
    if (processed.length < batchSize) return;
    batchSize *= 2;
    notifyProcessed();
  });
  notifyProcessed();
  return ingestedIds;
}

/**
 * Returns the revision to sync from once the full lists are here; null to continue as before. The lists lack
 * the last messages, so this is the device's own revision; if there is none, or its next page never arrives,
 * the server's current one. Call it before fetching the lists: changes made in the meantime are then reported
 * again.
 */
export async function fetchInboxBaselineIfNeeded(): Promise<string | null> {
  accountInbox().lacksChats = false;
  try {
    const { revision, needsFullSync } = await getLocalInboxState();
    if (revision !== null && !isInboxStuck()) return needsFullSync ? revision : null;
    return parseOne(await apiClient.get('/inbox/delta', AUTH), parseInboxDelta).revision;
  } catch {
    return null; // the next full sync tries again
  }
}

/**
 * Enables deltas from this revision on. Until the archive, the newest messages and all new chats have arrived as
 * well, the next full sync fetches everything again.
 */
export async function commitFullSyncBaseline(revision: string | null, isComplete: boolean): Promise<void> {
  if (revision === null) return;
  try {
    await commitInboxBaseline(revision, !isComplete || accountInbox().lacksChats);
  } catch (error) {
    log('committing the baseline failed (non-fatal)', { error: String(error) });
  }
}
