import { perAccountAndMode } from '@/core/account-store';
import { loadFeedCache, saveFeedCache } from '@/storage/feed-cache';
import { SPACE_DATA_PREFIX } from '@/storage/removed-spaces';
import { onChatsRemoved } from '@/store/conversation-list-store';
import { isOver } from '@/tools/is-over';

interface SpaceDataEntry {
  value: unknown;
  fetchedAt: number;
}

const CACHE_TTL_MS = 300_000;

const getCache = perAccountAndMode(() => ({
  entries: new Map<string, SpaceDataEntry>(),
  requests: new Map<string, Promise<unknown>>(),
}));

const storageKey = (key: string) => SPACE_DATA_PREFIX + key;

/** Returns the cached data of a space, however old. */
export async function readSpaceData<Value>(key: string): Promise<Value | null> {
  const { entries } = getCache();
  const cached = entries.get(key);
  if (cached) return cached.value as Value;
  try {
    const text = await loadFeedCache(storageKey(key));
    if (!text) return null;
    const entry = JSON.parse(text) as SpaceDataEntry;
    if (!entries.has(key)) entries.set(key, entry);
    return entry.value as Value;
  } catch {
    return null; // can be fetched from the server
  }
}

/** Fetches the data if the cached value is a few minutes old. Concurrent callers share the request. */
export async function refreshSpaceData<Value>(key: string, fetch: () => Promise<Value>): Promise<Value> {
  const cache = getCache();
  const { entries, requests } = cache;
  const cached = entries.get(key);
  if (cached && !isOver(cached.fetchedAt, CACHE_TTL_MS)) return cached.value as Value;
  const pendingRequest = requests.get(key) as Promise<Value> | undefined;
  if (pendingRequest) return pendingRequest;

  const request = fetch().then((value) => {
    const hasAccountChanged = cache !== getCache();
    const isCacheCleared = requests.get(key) !== request;
    if (hasAccountChanged || isCacheCleared) return value;
    const entry: SpaceDataEntry = { value, fetchedAt: Date.now() };
    entries.set(key, entry);
    saveFeedCache(storageKey(key), JSON.stringify(entry)).catch(() => {}); // already cached in memory
    return value;
  });
  requests.set(key, request);
  try {
    return await request;
  } finally {
    if (requests.get(key) === request) requests.delete(key);
  }
}

// Removing the chats from this device also removes the stored space data.
onChatsRemoved(() => {
  const { entries, requests } = getCache();
  entries.clear();
  requests.clear();
});
