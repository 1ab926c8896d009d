import { perAccountAndMode } from '@/core/account-store';
import { loadFeedCache, saveFeedCache } from '@/storage/feed-cache';
import { SPACE_DATA_PREFIX } from '@/storage/removed-spaces';
import { onChatsRemoved } from '@/store/conversation-list-store';
import { isOver } from '@/tools/is-over';

interface SpaceDataEntry {
  value: unknown;
  fetchedAt: number;
}

const FRESH_MS = 300_000;

const worldMemory = perAccountAndMode(() => ({
  entries: new Map<string, SpaceDataEntry>(),
  requests: new Map<string, Promise<unknown>>(),
}));

const storageKey = (key: string) => SPACE_DATA_PREFIX + key;

/** Returns the cached data of a space, however old. */
export async function readSpaceData<Value>(key: string): Promise<Value | null> {
  const { entries } = worldMemory();
  const known = entries.get(key);
  if (known) return known.value as Value;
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
  const memory = worldMemory();
  const { entries, requests } = memory;
  const known = entries.get(key);
  if (known && !isOver(known.fetchedAt, FRESH_MS)) return known.value as Value;
  const running = requests.get(key) as Promise<Value> | undefined;
  if (running) return running;

  const request = fetch().then((value) => {
    if (memory !== worldMemory() || requests.get(key) !== request) return value;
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

// The stored data was removed from this device.
onChatsRemoved(() => {
  const { entries, requests } = worldMemory();
  entries.clear();
  requests.clear();
});
