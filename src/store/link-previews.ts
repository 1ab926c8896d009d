/** Texts and images of linked pages, fetched once and kept for a week. */
import { fetchLinkPreview, type LinkPreview, parseLinkPreview } from '@/api/link-previews-api';
import { perAccountAndMode } from '@/core/account-store';
import { asObject } from '@/model/contents/values';
import { getSavedLinkPreviews, saveLinkPreviews } from '@/storage/ui-state';
import { isOver } from '@/tools/is-over';

const MAX_CONCURRENT_REQUESTS = 3;
const RETRY_AFTER_MS = 1500;
const FAILURE_TTL_MS = 30_000;
const CACHE_TTL_MS = 7 * 24 * 60 * 60 * 1000;
const MAX_STORED_PREVIEWS = 400;
const SAVE_DELAY_MS = 2000;

interface StoredLinkPreview {
  preview: LinkPreview;
  /** When it was fetched, in milliseconds since the epoch. */
  at: number;
}

const getCache = perAccountAndMode(
  () => ({
    /** What the device has stored. */
    stored: null as Promise<Map<string, StoredLinkPreview>> | null,
    /** Previews that are in memory, and therefore available without waiting. */
    loaded: new Map<string, LinkPreview>(),
    failedAt: new Map<string, number>(),
    requests: new Map<string, Promise<LinkPreview>>(),
    runningCount: 0,
    /** Starts the requests that wait for others to finish. */
    queue: [] as (() => void)[],
    saveTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  }),
  ({ saveTimer }) => clearTimeout(saveTimer),
);
type Cache = ReturnType<typeof getCache>;

export const isUsefulPreview = ({ title, description, imageUrl }: LinkPreview): boolean =>
  Boolean(title || description || imageUrl);

export const getCachedLinkPreview = (link: string): LinkPreview | undefined => getCache().loaded.get(link);

/** Reads the stored previews before a chat opens: if they appeared later, they would move its messages. */
export const preloadLinkPreviews = () => void loadStored(getCache());

export async function getStoredLinkPreview(link: string): Promise<LinkPreview | undefined> {
  const cache = getCache();
  await loadStored(cache);
  return cache.loaded.get(link);
}

export function linkPreviewFailed(link: string): boolean {
  const { failedAt } = getCache();
  const at = failedAt.get(link);
  if (at !== undefined && !isOver(at, FAILURE_TTL_MS)) return true;
  failedAt.delete(link);
  return false;
}

/** Resolves with any preview, useful or not. Concurrent calls for the same link share one request. */
export async function getLinkPreview(link: string): Promise<LinkPreview> {
  if (linkPreviewFailed(link)) throw new Error('link preview failed earlier');
  const { requests } = getCache();
  const runningRequest = requests.get(link);
  if (runningRequest) return runningRequest;
  const request = requestPreview(getCache(), link).finally(() => requests.delete(link));
  requests.set(link, request);
  return request;
}

async function requestPreview(cache: Cache, link: string): Promise<LinkPreview> {
  if (cache.runningCount < MAX_CONCURRENT_REQUESTS) cache.runningCount += 1;
  else await new Promise<void>((resolve) => cache.queue.push(resolve));
  try {
    const preview = await fetchLinkPreview(link).catch(async () => {
      await new Promise((resolve) => setTimeout(resolve, RETRY_AFTER_MS));
      return fetchLinkPreview(link);
    });
    if (isUsefulPreview(preview)) await savePreview(cache, link, preview);
    else cache.failedAt.set(link, Date.now());
    return preview;
  } catch (error) {
    cache.failedAt.set(link, Date.now());
    throw error;
  } finally {
    // First come, first served.
    const startNext = cache.queue.shift();
    if (startNext) startNext();
    else cache.runningCount -= 1;
  }
}

function loadStored(cache: Cache) {
  cache.stored ??= readStored(cache);
  return cache.stored;
}

async function readStored({ loaded }: Cache): Promise<Map<string, StoredLinkPreview>> {
  const stored = new Map<string, StoredLinkPreview>();
  try {
    const text = await getSavedLinkPreviews();
    for (const [link, value] of Object.entries(asObject(JSON.parse(text ?? '{}')) ?? {})) {
      const entry = asObject(value);
      const preview = parseLinkPreview(entry?.preview);
      const at = Number(entry?.at) || 0;
      if (preview) stored.set(link, { preview, at });
      if (preview && !isOver(at, CACHE_TTL_MS)) loaded.set(link, preview);
    }
  } catch {
    // Unreadable previews are requested again.
  }
  return stored;
}

async function savePreview(cache: Cache, link: string, preview: LinkPreview) {
  cache.loaded.set(link, preview);
  const stored = await loadStored(cache);
  stored.set(link, { preview, at: Date.now() });
  if (cache !== getCache()) return; // never store links for the next user
  clearTimeout(cache.saveTimer);
  cache.saveTimer = setTimeout(() => {
    const newest = [...stored].sort(([, a], [, b]) => b.at - a.at).slice(0, MAX_STORED_PREVIEWS);
    saveLinkPreviews(JSON.stringify(Object.fromEntries(newest))).catch(() => {});
  }, SAVE_DELAY_MS);
}
