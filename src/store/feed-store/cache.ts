/** The newest entries of each list are stored on the device, so that the feed opens with them. */
import { perAccountAndMode } from '@/core/account-store';
import { createAccountGuard, rejectIfAccountChanged } from '@/core/current-account';
import { feedKey } from '@/model/feed';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { UserSummary } from '@/model/types/people';
import { listLocalSecretConversations } from '@/storage/conversations';
import { deleteFeedCache, loadFeedCache, loadFeedCacheByPrefix, saveFeedCache } from '@/storage/feed-cache';
import { useConversationListStore } from '@/store/conversation-list-store';
import { removeRevealedSpaces } from '@/store/revealed-spaces';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { withLocalChanges } from './items';
import { feedState, getList, setList } from './state';
import type { FeedListState } from './types';
import { isVisibleItem } from './visibility';

const log = createDevLogger('feed-cache');

const LIST_PREFIX = 'list:';
const META_KEY = 'meta';
const CACHE_TTL_MS = 14 * 24 * 60 * 60 * 1000;
const MAX_CACHED_ITEMS = 40;
const CACHE_WRITE_DELAY_MS = 1500;

interface CachedList {
  items: FeedItem[];
  nextCursor: string | null;
  hasMore: boolean;
  savedAt: number;
}

/** What the entries of all cached lists refer to. */
interface CachedMeta {
  conversations: Record<string, FeedSource>;
  users: Record<string, UserSummary>;
  titles: Record<string, string>;
}

function parseList(json: string | null): CachedList | null {
  const list = json ? (JSON.parse(json) as CachedList) : null;
  return list && Array.isArray(list.items) && !isOver(list.savedAt, CACHE_TTL_MS) ? list : null;
}

async function readMeta(): Promise<CachedMeta> {
  const json = await loadFeedCache(META_KEY);
  return { conversations: {}, users: {}, titles: {}, ...(json && JSON.parse(json)) };
}

function toCachedList({ items, nextCursor, hasMore }: FeedListState, savedAt: number): CachedList {
  const cachedItems = items.slice(0, MAX_CACHED_ITEMS);
  return cachedItems.length < items.length
    ? { items: cachedItems, nextCursor: cachedItems.at(-1)!.sequence, hasMore: true, savedAt }
    : { items: cachedItems, nextCursor, hasMore, savedAt };
}

/** Fills a list that is still empty from the cache. Returns whether there is anything to show. */
export async function showCached(key: string): Promise<boolean> {
  try {
    const [json, meta, secretChats] = await rejectIfAccountChanged(
      Promise.all([
        loadFeedCache(LIST_PREFIX + key),
        readMeta(),
        listLocalSecretConversations(),
        removeRevealedSpaces(), // must finish before any entry is displayed
      ]),
    );
    const cached = parseList(json);
    if (!cached) return false;
    const items = await withLocalChanges(cached.items);
    if (getList(key).loaded) return true;
    feedState.setState(({ conversations, users, titles }) => ({
      conversations: { ...meta.conversations, ...conversations },
      users: { ...meta.users, ...users },
      titles: { ...meta.titles, ...titles },
    }));
    const { nextCursor, hasMore } = cached;
    const secretIds = new Set(secretChats.map(({ conversationId }) => conversationId));
    const visibleItems = items.filter((item) => isVisibleItem(item) && !secretIds.has(item.conversationId));
    setList(key, {
      ...getList(key),
      items: visibleItems,
      nextCursor,
      hasMore,
      loaded: true,
      isLoading: false,
    });
    return true;
  } catch (error) {
    log('reading a cached list failed', { key, error: String(error) }); // the server has it
    return false;
  }
}

/** Returns the values with these IDs, each from the first record that has it. */
const pick = <Value>(ids: ReadonlySet<string>, ...records: Readonly<Record<string, Value>>[]) =>
  Object.fromEntries(
    [...ids].flatMap((id) => {
      const value = records.find((record) => id in record)?.[id];
      return value === undefined ? [] : [[id, value]];
    }),
  );

async function writeCache(): Promise<void> {
  const checkAccount = createAccountGuard();
  const { lists, conversations, users, titles } = feedState.getState();
  const { secretIds } = useConversationListStore.getState();
  const freshLists = Object.entries(lists)
    .filter(([, { loaded }]) => loaded)
    .map(([key, list]) => {
      const items = list.items.filter(({ conversationId }) => !secretIds.has(conversationId));
      return [LIST_PREFIX + key, toCachedList({ ...list, items }, Date.now())] as const;
    });
  if (freshLists.length === 0) return;
  const freshKeys = new Set(freshLists.map(([key]) => key));
  const [stored, storedMeta] = await Promise.all([loadFeedCacheByPrefix(LIST_PREFIX), readMeta()]);
  const otherLists = stored.filter(({ key }) => !freshKeys.has(key)).map(({ json }) => parseList(json));
  const entries = [...freshLists.map(([, list]) => list), ...otherLists].flatMap((list) => list?.items ?? []);
  const sourceIds = new Set(entries.map(({ conversationId }) => conversationId));
  const sources = pick(sourceIds, conversations, storedMeta.conversations);
  const userIds = new Set(
    [
      ...entries.map(({ senderId }) => senderId),
      ...Object.values(sources).map(({ botUserId }) => botUserId),
    ].filter((id) => id !== null),
  );
  const meta: CachedMeta = {
    conversations: sources,
    users: pick(userIds, users, storedMeta.users),
    titles: pick(sourceIds, titles, storedMeta.titles),
  };
  checkAccount();
  await saveFeedCache(META_KEY, JSON.stringify(meta));
  for (const [key, list] of freshLists) {
    checkAccount();
    await saveFeedCache(key, JSON.stringify(list));
  }
}

const getPendingWrite = perAccountAndMode(
  () => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined }),
  ({ timer }) => clearTimeout(timer),
);

function writeCacheDebounced() {
  const pendingWrite = getPendingWrite();
  clearTimeout(pendingWrite.timer);
  pendingWrite.timer = setTimeout(() => {
    // The next change tries again.
    writeCache().catch((error) => log('writing the lists failed', { error: String(error) }));
  }, CACHE_WRITE_DELAY_MS);
}

/** Called once, for the life of the process. */
export function startCacheUpdates() {
  feedState.subscribe(({ lists }, previous) => {
    if (lists !== previous.lists) writeCacheDebounced();
  });
}

/**
 * Deletes all cached lists when something must no longer be found on the device. The displayed lists are
 * written again.
 */
export async function deleteCachedLists(): Promise<void> {
  writeCacheDebounced();
  for (const { key } of await loadFeedCacheByPrefix(LIST_PREFIX)) await deleteFeedCache(key);
  await deleteFeedCache(META_KEY);
}

/** Deletes the cached entries of these chats; everything else stays for the next start. */
export async function deleteCachedEntries(chatIds: ReadonlySet<string>): Promise<void> {
  const checkAccount = createAccountGuard();
  for (const { key, json } of await loadFeedCacheByPrefix(LIST_PREFIX)) {
    const list = parseList(json);
    const items = list?.items.filter(({ conversationId }) => !chatIds.has(conversationId));
    if (!items || items.length === list?.items.length) continue;
    checkAccount();
    await saveFeedCache(key, JSON.stringify({ ...list, items }));
  }
}

export const showCachedFeed = () => showCached(feedKey(feedState.getState().activeSpaceId));
