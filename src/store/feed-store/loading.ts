import { getFeed } from '@/api/feed-api';
import { perAccountAndMode } from '@/core/account-store';
import { rejectIfAccountChanged } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { feedKey } from '@/model/feed';
import { getErrorReason, TimeoutError } from '@/session/request-errors';
import { showCached } from './cache';
import { toFeedItem, withLocalChanges } from './items';
import {
  applyFeedChanges,
  type FeedChange,
  hasOlderItems,
  isLoadedUpTo,
  type LoadedPage,
  mergePage,
  overlapsPage,
  truncateAfterPage,
} from './lists';
import { pendingOwnReactions } from './own-reactions';
import { storeSources } from './sources';
import {
  feedState,
  getList,
  getPrefetchedPage,
  patchList,
  requestWithMissedChanges,
  setList,
  setPrefetchedPage,
} from './state';
import type { FeedListState } from './types';
import { isVisibleItem } from './visibility';

export const FEED_PAGE_SIZE = 10;
/** How many pages are loaded at most to close the gap between the newest entries and the older ones. */
const MAX_GAP_PAGES = 5;
const IDLE = { isLoading: false, isRefreshing: false, isSyncing: false };

const getLoads = perAccountAndMode(() => ({
  /** The latest load of each list; earlier ones stop. */
  latest: new Map<string, object>(),
  /** Lists whose newest page is being loaded. */
  loadingNewest: new Set<string>(),
  /** Lists with entries that may have changed unnoticed. */
  unchecked: new Set<string>(),
}));

async function fetchPage(spaceId: string | null, before: string | null): Promise<LoadedPage> {
  const response = await getFeed({ spaceId, beforeSequence: before, limit: FEED_PAGE_SIZE });
  const { messages, nextCursor, hasMore } = response;
  await storeSources(response.conversations, response.users);
  const { conversations } = feedState.getState();
  const items = await rejectIfAccountChanged(
    Promise.all(
      messages.flatMap((message) => {
        const source = conversations[message.conversationId];
        return source ? [toFeedItem(message, source)] : [];
      }),
    ),
  );
  return { items: (await withLocalChanges(items)).filter(isVisibleItem), nextCursor, hasMore };
}

const requestPage = (
  spaceId: string | null,
  before: string | null,
  onPage: (page: LoadedPage, missed: readonly FeedChange[]) => void,
) => requestWithMissedChanges(() => fetchPage(spaceId, before), onPage, pendingOwnReactions());

const applyMissedChanges = <List extends { items: FeedListState['items'] }>(
  key: string,
  list: List,
  missed: readonly FeedChange[],
): List => applyFeedChanges({ [key]: list }, missed)[key]!;

const getErrorText = (error: unknown) => {
  if (error instanceof TimeoutError) return 'Лента не отвечает. Попробуйте ещё раз.';
  return getErrorReason(error) || 'Не удалось загрузить ленту';
};

export async function load(spaceId: string | null, mode: 'initial' | 'refresh' = 'initial'): Promise<void> {
  const key = feedKey(spaceId);
  const { isLoading, isRefreshing, loaded } = getList(key);
  const loads = getLoads();
  if (isLoading || isRefreshing || (mode === 'initial' && loads.loadingNewest.has(key))) return;
  if (!loaded) {
    patchList(key, { isLoading: true });
    await showCached(key);
  }
  if (loads === getLoads()) await loadNewest(spaceId, mode);
}

/** Loads the newest page, and older ones as long as the list has entries that may have changed unnoticed. */
async function loadNewest(spaceId: string | null, mode: 'initial' | 'refresh'): Promise<void> {
  const key = feedKey(spaceId);
  const loads = getLoads();
  const loadToken = {};
  if (!loads.latest.has(key)) loads.unchecked.add(key); // it comes from an earlier run
  loads.latest.set(key, loadToken);
  const isLatest = () => loads === getLoads() && loads.latest.get(key) === loadToken;
  const isRefresh = mode === 'refresh';
  let reachesList = false; // otherwise there is a gap between the loaded pages and the older entries
  let pageCount = 0;

  /** Returns the cursor of the next page, or null if the list has no older entries to check. */
  async function loadPage(before: string | null): Promise<string | null> {
    let nextCursor: string | null = null;
    await requestPage(spaceId, before, (page, missed) => {
      if (!isLatest()) return;
      const list = getList(key);
      const base = isRefresh ? { ...list, items: [], loaded: false } : list;
      reachesList ||= overlapsPage(base, page, before);
      pageCount += 1;
      const merged = mergePage(base, page, before);
      const isGapTooLarge = !reachesList && pageCount === MAX_GAP_PAGES;
      const newList = isGapTooLarge ? truncateAfterPage(merged, page) : merged;
      nextCursor = hasOlderItems(newList, page) ? page.nextCursor : null;
      setList(key, { ...applyMissedChanges(key, newList, missed), ...(before === null && IDLE) });
    });
    return nextCursor;
  }

  const { loaded } = getList(key);
  const loadFlag = loaded ? 'isSyncing' : 'isLoading';
  const flag = isRefresh ? 'isRefreshing' : loadFlag;
  patchList(key, { ...IDLE, [flag]: true, error: null });
  if (isRefresh) setPrefetchedPage(key, null);
  let before: string | null;
  loads.loadingNewest.add(key);
  try {
    before = await loadPage(null);
  } catch (error) {
    if (isLatest()) patchList(key, { ...IDLE, error: getErrorText(error) });
    return;
  } finally {
    if (isLatest()) loads.loadingNewest.delete(key);
  }
  try {
    if (!reachesList) loads.unchecked.add(key);
    while (before && loads.unchecked.has(key)) before = await loadPage(before);
    if (!isLatest()) return;
    loads.unchecked.delete(key);
    await prefetchOlder(spaceId);
  } catch {
    // The next load continues with what is still unchecked.
  }
}

/** Prefetches the next older page before the user scrolls to it. */
async function prefetchOlder(spaceId: string | null): Promise<void> {
  const key = feedKey(spaceId);
  const { hasMore, nextCursor: before } = getList(key);
  if (!hasMore || !before || getPrefetchedPage(key)?.before === before) return;
  await requestPage(spaceId, before, (page, missed) => {
    if (getList(key).nextCursor === before)
      setPrefetchedPage(key, applyMissedChanges(key, { ...page, before }, missed));
  });
}

export async function loadMore(spaceId: string | null): Promise<void> {
  const key = feedKey(spaceId);
  const { hasMore, nextCursor: before, isLoadingMore, isLoading } = getList(key);
  if (!hasMore || !before || isLoadingMore || isLoading) return;
  const loads = getLoads();
  patchList(key, { isLoadingMore: true });
  const onPage = (page: LoadedPage, missed: readonly FeedChange[] = []) => {
    const list = { ...getList(key), isLoadingMore: false };
    const wouldLeaveGap = !isLoadedUpTo(list, before); // after a refresh
    setList(key, wouldLeaveGap ? list : applyMissedChanges(key, mergePage(list, page, before), missed));
  };
  const prefetched = getPrefetchedPage(key);
  setPrefetchedPage(key, null);
  try {
    if (prefetched?.before === before) onPage(prefetched);
    else await requestPage(spaceId, before, onPage);
    await prefetchOlder(spaceId);
  } catch {
    // If the user is still at the end of the list, it is requested again.
    if (loads === getLoads() && getList(key).isLoadingMore) patchList(key, { isLoadingMore: false });
  }
}

/** Call this when any entry may have changed. Reloads the displayed list now, the others when displayed. */
export async function reloadLists(): Promise<void> {
  const { latest, unchecked } = getLoads();
  for (const key of latest.keys()) {
    unchecked.add(key);
    setPrefetchedPage(key, null);
  }
  const { activeSpaceId } = feedState.getState();
  if (latest.has(feedKey(activeSpaceId))) await loadNewest(activeSpaceId, 'initial');
}

/** For bursts of events that affect the lists. If it fails, the next load checks the lists again. */
export const reloadListsDebounced = debouncePerAccount(() => reloadLists().catch(() => {}));

/** Loads an entry that is further down in the displayed list. */
export async function loadAround(sequence: string): Promise<void> {
  const { activeSpaceId } = feedState.getState();
  const key = feedKey(activeSpaceId);
  const before = String(BigInt(sequence) + 1n);
  // The other lists and the prefetched pages do not have it yet.
  const { latest, unchecked } = getLoads();
  for (const other of latest.keys()) {
    setPrefetchedPage(other, null);
    if (other !== key) unchecked.add(other);
  }
  if (!isLoadedUpTo(getList(key), before)) return;
  await requestPage(activeSpaceId, before, (page, missed) => {
    const list = getList(key);
    if (isLoadedUpTo(list, before))
      setList(key, applyMissedChanges(key, mergePage(list, page, before), missed));
  });
}
