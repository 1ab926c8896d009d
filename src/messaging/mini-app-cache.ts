import { getActiveAccountScope, onAccountScopeChange, sanitizeAccountScope } from '@/core/account-scope';
import { isDecoyMode } from '@/core/current-account';
import { base64ToBytes } from '@/crypto/encoding';
import type { MiniAppCachedSession } from '@/model/types/bots';
import { readBytes, readText } from '@/platform/files';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import {
  copyPath,
  deleteAllCopies,
  deleteCopy,
  getTotalBytes,
  listCopies,
  type MiniAppCachedResource,
  readCopy,
  saveCopy,
  writeBody,
} from './offline-mini-apps/copy-files';
import { MINI_APP_CACHE_LIMIT_BYTES, stripMimeParameters } from './offline-mini-apps/downloads';
import { composeOfflinePage, type StoredBody } from './offline-mini-apps/offline-page';
import { captureScript } from './offline-mini-apps/page-scripts';
import { refreshCopy } from './offline-mini-apps/refresh';

/*
 * Offline copies of mini apps. They contain signed launch data, so they are deleted when the account signs
 * out. Nothing here rejects: without a copy, the page just needs a connection.
 */

const log = createDevLogger('mini-app-cache');

const MINI_APP_CACHE_MAX_IDLE_DAYS = 30;
const DAY_MS = 24 * 60 * 60 * 1000;
const MINI_APP_CAPTURE_MAX_BYTES = 2 * 1024 * 1024;
const MAX_CAPTURE_BASE64_LENGTH = 4 * 1024 * 1024;
const MAX_PENDING_CAPTURES = 30;
/** A page that keeps requesting new URLs would otherwise fill the device with small files. */
const MAX_RESOURCES = 1000;

type Capture = [key: string, mime: string, base64: string];

/** Replaced when all copies are deleted, so that an update in progress leaves nothing behind. */
let cacheState = createCacheState();
function createCacheState() {
  return {
    /** By bot: resources fetched by a page that is not stored yet, or null if it must not be stored. */
    pendingCaptures: new Map<string, Capture[] | null>(),
  };
}

const queue = createKeyedQueue();

/** Runs the updates of a copy one after the other. */
function queueUpdate(botUserId: string, update: () => Promise<void>): Promise<void> {
  const initialState = cacheState;
  return queue(sanitizeAccountScope(botUserId), async () => {
    if (initialState !== cacheState) return;
    await update().catch((error) => log('updating a cached copy failed', { error: String(error) }));
    if (initialState !== cacheState) await deleteCopy(botUserId);
  }).catch(() => {}); // a copy that could not be deleted is found by the next cleanup
}

export function getMiniAppCacheSize(): number {
  try {
    return listCopies().reduce((sum, name) => sum + (readCopy(name)?.totalBytes ?? 0), 0);
  } catch {
    return 0;
  }
}

export async function clearMiniAppCache(): Promise<void> {
  cacheState = createCacheState();
  await deleteAllCopies().catch((error) =>
    log('deleting the cached copies failed', { error: String(error) }),
  );
}

/** Deletes copies that have not been opened for long, and those of other accounts. */
export async function purgeStaleMiniAppCaches(now = Date.now()): Promise<void> {
  const purge = (name: string) =>
    queueUpdate(name, async () => {
      // `readCopy` returns null for copies of other accounts, which are deleted whatever their age.
      const lastOpenedAt = readCopy(name)?.lastOpenedAt ?? Number.NEGATIVE_INFINITY;
      if (now - lastOpenedAt > MINI_APP_CACHE_MAX_IDLE_DAYS * DAY_MS) await deleteCopy(name);
    });
  try {
    await Promise.all(listCopies().map(purge));
  } catch (error) {
    log('deleting unused copies failed', { error: String(error) });
  }
}

export async function getCachedMiniAppSession(botUserId: string): Promise<MiniAppCachedSession | null> {
  const copy = isDecoyMode() ? null : readCopy(botUserId);
  return (copy?.html && copy.session) ?? null;
}

export const rememberMiniAppOpened = (
  botUserId: string,
  session: MiniAppCachedSession | null,
): Promise<void> =>
  queueUpdate(botUserId, async () => {
    const copy = readCopy(botUserId);
    if (!copy) return;
    await saveCopy({ ...copy, lastOpenedAt: Date.now(), session: session ?? copy.session });
  });

export async function refreshMiniAppCache(
  botUserId: string,
  url: string,
  session: MiniAppCachedSession,
): Promise<void> {
  if (isDecoyMode()) return;
  const { pendingCaptures } = cacheState;
  let canStore = true;
  await queueUpdate(botUserId, async () => {
    canStore = await refreshCopy(botUserId, url, session);
  });
  const captures = pendingCaptures.get(botUserId) ?? [];
  if (canStore) pendingCaptures.delete(botUserId);
  else pendingCaptures.set(botUserId, null);
  if (pendingCaptures !== cacheState.pendingCaptures) return;
  for (const capture of captures) await captureMiniAppResource(botUserId, ...capture);
}

export function forgetMiniAppCache(botUserId: string): Promise<void> {
  cacheState.pendingCaptures.set(botUserId, null);
  return queueUpdate(botUserId, () => deleteCopy(botUserId));
}

/** Runs in the page and posts what it fetches: {kpCache: "put", key, mime, b64}. */
export const MINI_APP_CAPTURE_SCRIPT = captureScript(MINI_APP_CAPTURE_MAX_BYTES);

export async function captureMiniAppResource(
  botUserId: string,
  key: string,
  mime: string,
  base64: string,
): Promise<void> {
  if (!key.startsWith('/') || base64.length >= MAX_CAPTURE_BASE64_LENGTH) return;
  await queueUpdate(botUserId, async () => {
    const copy = readCopy(botUserId);
    if (copy?.tooBig) return;
    if (!copy?.html) return queueCapture(botUserId, [key, mime, base64]);
    const { [key]: previous, ...others } = copy.resources;
    const bytes = base64ToBytes(base64);
    if (bytes.length > MINI_APP_CAPTURE_MAX_BYTES || Object.keys(others).length >= MAX_RESOURCES) return;
    if (getTotalBytes(copy) - (previous?.size ?? 0) + bytes.length > MINI_APP_CACHE_LIMIT_BYTES) return;
    const resource: MiniAppCachedResource = {
      ...(await writeBody(botUserId, bytes)),
      mime: stripMimeParameters(mime),
      checkedAt: Date.now(),
      maxAgeMs: 0,
    };
    await saveCopy({ ...copy, resources: { ...others, [key]: resource } });
  });
}

function queueCapture(botUserId: string, capture: Capture) {
  const { pendingCaptures } = cacheState;
  const captures = pendingCaptures.get(botUserId);
  if (captures !== null)
    pendingCaptures.set(botUserId, [...(captures ?? []), capture].slice(-MAX_PENDING_CAPTURES));
}

export async function buildOfflinePage(botUserId: string): Promise<{ html: string; baseUrl: string } | null> {
  const copy = readCopy(botUserId);
  if (!copy?.html) return null;
  try {
    const page = await readText(copyPath(botUserId, copy.html.file));
    if (page === null) return null;
    const stored = new Map<string, StoredBody>();
    for (const [key, { file, mime }] of Object.entries(copy.resources)) {
      const bytes = await readBytes(copyPath(botUserId, file));
      if (bytes) stored.set(key, { mime, bytes });
    }
    return { html: composeOfflinePage(page, copy.url, stored), baseUrl: copy.url };
  } catch (error) {
    log('reading a cached copy failed', { error: String(error) });
    return null;
  }
}

let hasOwner = getActiveAccountScope() !== null;
onAccountScopeChange((scope) => {
  // At startup, the copies belong to the user who is still signed in.
  if (hasOwner) void clearMiniAppCache();
  hasOwner = scope !== null;
});
