/**
 * Keeps a copy of every chat key on the server, encrypted with the account key, so that a new device can read
 * old chats while no other device is online to share its keys.
 */
import { perAccount } from '@/core/account-store';
import { persistAcrossReload } from '@/core/reload-state';
import { createPeriodicYield } from '@/platform/periodic-yield';
import { randomBytes } from '@/platform/random';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { type AccountClient, createAccountClient } from './account-client';
import { getAccountKey, getAccountKeyById } from './account-key';
import { aeadOpen, aeadSeal } from './aead';
import { base64ToBytes, bytesToBase64 } from './encoding';

/** Identifies a key of a chat. */
export type ChatKeyId = Pick<ChatKeyToBackUp, 'conversationId' | 'slot' | 'keyVersion'>;

export interface ChatKeyToBackUp {
  conversationId: string;
  /** Which of the chat's key sequences the key belongs to; see `ChatKey`. */
  slot: string;
  keyVersion: number;
  kid: string;
  key: Uint8Array;
}

interface BackupItem {
  conversationId: string;
  slot: string;
  keyVersion: number;
  keyId: string;
  accountKeyId: string;
  sealed: { n: string; c: string };
}

const log = createDevLogger('key-backup');

const UPLOAD_DELAY_MS = 3000;
const RETRY_DELAY_MS = 30_000;
const MAX_QUEUED_KEYS = 2000;
const ITEMS_PER_UPLOAD = 200;
const MAX_INDEX_PAGES = 200;
const INDEX_LIFETIME_MS = 300_000;
/** A restore that finds nothing in an index older than this loads the index again. */
const INDEX_FRESH_MS = 60_000;

let areBackupsUnsupported = false;

interface Backup {
  queue: Map<string, ChatKeyToBackUp>;
  /** Keys that the previous page did not upload. They have to be queued again. */
  unfinished: Map<string, ChatKeyId>;
  /** Keys to ignore from now on: each decrypted message queues its key again. */
  alreadyQueued: Set<string>;
  index: { entries: Map<string, BackupItem>; at: number } | null;
  indexLoad: Promise<Map<string, BackupItem> | null> | null;
  timer: ReturnType<typeof setTimeout> | null;
  isUploading: boolean;
}

/** Work still running for a previous account keeps using that account's state. */
const accountBackup: () => Backup = perAccount(
  () => ({
    queue: new Map(),
    unfinished: new Map(readUnfinished()?.map((id) => [getEntryId(id), id])),
    alreadyQueued: new Set(),
    index: null,
    indexLoad: null,
    timer: null,
    isUploading: false,
  }),
  ({ timer }) => {
    if (timer) clearTimeout(timer);
  },
);

const readUnfinished = persistAcrossReload('keys-to-back-up', (): ChatKeyId[] => {
  if (areBackupsUnsupported) return [];
  const { unfinished, queue } = accountBackup();
  return [...unfinished.values(), ...queue.values()].map(({ conversationId, slot, keyVersion }) => ({
    conversationId,
    slot,
    keyVersion,
  }));
});

export const listPendingKeyBackups = () => [...accountBackup().unfinished.values()];

const getEntryId = ({ conversationId, slot, keyVersion }: ChatKeyId) =>
  `${conversationId}|${slot}|${keyVersion}`;

const getLabel = ({
  conversationId,
  slot,
  keyVersion,
  keyId,
}: Pick<BackupItem, 'conversationId' | 'slot' | 'keyVersion' | 'keyId'>) =>
  `kp-ckb-v1|${conversationId}|${slot}|${keyVersion}|${keyId}`;

/**
 * Pass `immediate` for a new key: this may be the user's only device that has it, and it may be closed for
 * good at any moment.
 */
export function queueChatKeyBackup(entry: ChatKeyToBackUp, { immediate = false } = {}) {
  const backup = accountBackup();
  const entryId = getEntryId(entry);
  const queuedId = `${entryId}|${entry.kid}`;
  if (areBackupsUnsupported || backup.alreadyQueued.has(queuedId) || backup.queue.size >= MAX_QUEUED_KEYS)
    return;
  backup.alreadyQueued.add(queuedId);
  backup.queue.set(entryId, { ...entry, key: entry.key.slice() });
  backup.unfinished.delete(entryId);
  if (immediate && backup.timer) {
    clearTimeout(backup.timer);
    backup.timer = null;
  }
  startTimer(backup, immediate ? 0 : UPLOAD_DELAY_MS);
}

function startTimer(backup: Backup, delayMs: number) {
  backup.timer ??= setTimeout(() => {
    backup.timer = null;
    void upload(backup);
  }, delayMs);
}

async function upload(backup: Backup): Promise<void> {
  if (backup.isUploading || backup.queue.size === 0) return;
  backup.isUploading = true;
  let nextDelay = RETRY_DELAY_MS;
  try {
    await uploadQueue(backup, createAccountClient());
    nextDelay = 0; // keys queued meanwhile have waited long enough
  } catch (error) {
    if (isNotFound(error)) areBackupsUnsupported = true;
    log('backing up chat keys failed', { error: String(error) });
    backup.alreadyQueued.clear();
  } finally {
    backup.isUploading = false;
    if (backup === accountBackup() && backup.queue.size > 0 && !areBackupsUnsupported)
      startTimer(backup, nextDelay);
  }
}

const isNotFound = (error: unknown) => error instanceof ApiError && error.status === 404;

async function uploadQueue(backup: Backup, account: AccountClient): Promise<void> {
  const accountKey = await getAccountKey().catch(() => null);
  const index = accountKey && (await readIndex(backup, account, INDEX_LIFETIME_MS));
  if (!accountKey || !index) throw new Error('the account key or the list of backups is missing');
  const pause = createPeriodicYield();
  const pending: { entry: ChatKeyToBackUp; item: BackupItem }[] = [];
  for (const [entryId, entry] of backup.queue) {
    const { conversationId, slot, keyVersion, kid, key } = entry;
    const existing = index.get(entryId);
    const isBackedUp = existing?.accountKeyId === accountKey.kid;
    // The first key that was backed up is never replaced.
    const hasOtherKey = existing && existing.keyId !== kid;
    if (isBackedUp || hasOtherKey) {
      backup.queue.delete(entryId);
      continue;
    }
    const context = { conversationId, slot, keyVersion, keyId: kid };
    const nonce = randomBytes(24);
    const sealed = {
      n: bytesToBase64(nonce),
      c: bytesToBase64(aeadSeal(accountKey.key, nonce, key, getLabel(context))),
    };
    pending.push({ entry, item: { ...context, accountKeyId: accountKey.kid, sealed } });
    await pause();
  }

  for (let start = 0; start < pending.length; start += ITEMS_PER_UPLOAD) {
    const batch = pending.slice(start, start + ITEMS_PER_UPLOAD);
    let rejection: unknown;
    try {
      await account.post('/account-keys/chat-keys', { items: batch.map(({ item }) => item) });
    } catch (error) {
      if (isRetriableRequestFailure(error)) throw error;
      // The same items would be rejected again; they return to the queue when they are next used.
      rejection = error;
    }
    for (const { entry, item } of batch) {
      const entryId = getEntryId(entry);
      if (backup.queue.get(entryId) === entry) backup.queue.delete(entryId);
      if (!rejection) index.set(entryId, item);
    }
    if (rejection) throw rejection;
  }
}

/** Returns the server's backups by entry, or null if it keeps none. Rejects if the request fails. */
async function readIndex(
  backup: Backup,
  account: AccountClient,
  maxAgeMs: number,
): Promise<Map<string, BackupItem> | null> {
  if (backup.index && !isOver(backup.index.at, maxAgeMs)) return backup.index.entries;
  if (areBackupsUnsupported) return null;
  backup.indexLoad ??= loadIndex(account)
    .then((entries) => {
      backup.index = { entries, at: Date.now() };
      return entries;
    })
    .catch((error) => {
      if (!isNotFound(error)) throw error;
      areBackupsUnsupported = true;
      return null;
    })
    .finally(() => {
      backup.indexLoad = null;
    });
  return backup.indexLoad;
}

async function loadIndex(account: AccountClient): Promise<Map<string, BackupItem>> {
  const entries = new Map<string, BackupItem>();
  let path = '/account-keys/chat-keys?limit=500';
  for (let page = 0; page < MAX_INDEX_PAGES; page++) {
    const { items, next } = await account.get<{ items: BackupItem[]; next?: string }>(path);
    for (const item of items) entries.set(getEntryId(item), item);
    if (!next) break;
    path = apiPath`/account-keys/chat-keys?limit=500&after=${next}`;
  }
  return entries;
}

/** Returns the backups that are encrypted with another account key. */
export async function listOutdatedKeyBackups(accountKeyId: string) {
  const backup = accountBackup();
  backup.alreadyQueued.clear(); // their backups use the previous account key
  const index = await readIndex(backup, createAccountClient(), 0);
  return [...(index?.values() ?? [])].filter((item) => item.accountKeyId !== accountKeyId);
}

/** Uploads without the usual delay. Never rejects. */
export const uploadBackups = () => upload(accountBackup());

/** Returns null if no copy can be decrypted. Rejects while the backups or their key are unavailable. */
export async function restoreChatKeyFromBackup(
  conversationId: string,
  keyVersion: number,
  slot = '',
): Promise<{ kid: string; key: Uint8Array } | null> {
  if (areBackupsUnsupported) return null;
  const backup = accountBackup();
  const account = createAccountClient();
  const entryId = getEntryId({ conversationId, slot, keyVersion });
  let item = (await readIndex(backup, account, INDEX_LIFETIME_MS))?.get(entryId);
  if (!item && backup.index && isOver(backup.index.at, INDEX_FRESH_MS)) {
    item = (await readIndex(backup, account, 0))?.get(entryId);
  }
  if (!item) return null;
  const accountKey = await getAccountKeyById(item.accountKeyId);
  if (!accountKey) return null;
  try {
    const { n, c } = item.sealed;
    const key = aeadOpen(accountKey.key, base64ToBytes(n), base64ToBytes(c), getLabel(item));
    return { kid: item.keyId, key };
  } catch (error) {
    log('a backed-up key could not be decrypted', { conversationId, keyVersion, error: String(error) });
    return null;
  }
}
