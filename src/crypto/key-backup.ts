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

/**
 * Keeps a copy of every chat key on the server, encrypted with the account key, so that a new device can read
 * old chats while no other device is online to share its keys.
 */

/** Identifies a key of a chat. */
export type ChatKeyId = Pick<ChatKeyToBackUp, 'conversationId' | 'slot' | 'keyVersion'>;

export interface ChatKeyToBackUp {
  conversationId: string;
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
const MAX_QUEUE = 2000;
const ITEMS_PER_UPLOAD = 200;
const MAX_INDEX_PAGES = 200;
const INDEX_LIFETIME_MS = 300_000;
/** A restore that finds nothing in an index older than this loads the index again. */
const INDEX_FRESH_MS = 60_000;

let serverKeepsNoBackups = false;

interface Backup {
  queue: Map<string, ChatKeyToBackUp>;
  /** Keys that the previous page did not upload. They have to be offered again. */
  left: Map<string, ChatKeyId>;
  /** Keys that were already offered: a key is offered every time it decrypts a message. */
  seen: Set<string>;
  index: { entries: Map<string, BackupItem>; at: number } | null;
  indexLoad: Promise<Map<string, BackupItem> | null> | null;
  timer: ReturnType<typeof setTimeout> | null;
  uploading: boolean;
}

/** Work still running for a previous account keeps using that account's state. */
const accountBackup: () => Backup = perAccount(
  () => ({
    queue: new Map(),
    left: new Map(readLeft()?.map((place) => [entryIdOf(place), place])),
    seen: new Set(),
    index: null,
    indexLoad: null,
    timer: null,
    uploading: false,
  }),
  ({ timer }) => {
    if (timer) clearTimeout(timer);
  },
);

const readLeft = persistAcrossReload('keys-to-back-up', (): ChatKeyId[] => {
  if (serverKeepsNoBackups) return [];
  const { left, queue } = accountBackup();
  return [...left.values(), ...queue.values()].map(({ conversationId, slot, keyVersion }) => ({
    conversationId,
    slot,
    keyVersion,
  }));
});

export const listPendingKeyBackups = () => [...accountBackup().left.values()];

const entryIdOf = ({ conversationId, slot, keyVersion }: ChatKeyId) =>
  `${conversationId}|${slot}|${keyVersion}`;

const sealLabel = ({
  conversationId,
  slot,
  keyVersion,
  keyId,
}: Pick<BackupItem, 'conversationId' | 'slot' | 'keyVersion' | 'keyId'>) =>
  `kp-ckb-v1|${conversationId}|${slot}|${keyVersion}|${keyId}`;

/** `atOnce`: this may be the user's only device with the key, and it may be closed for good at any moment. */
export function queueChatKeyBackup(entry: ChatKeyToBackUp, { atOnce = false } = {}) {
  const backup = accountBackup();
  const entryId = entryIdOf(entry);
  const repeatId = `${entryId}|${entry.kid}`;
  if (serverKeepsNoBackups || backup.seen.has(repeatId) || backup.queue.size >= MAX_QUEUE) return;
  backup.seen.add(repeatId);
  backup.queue.set(entryId, { ...entry, key: entry.key.slice() });
  backup.left.delete(entryId);
  if (atOnce && backup.timer) {
    clearTimeout(backup.timer);
    backup.timer = null;
  }
  startTimer(backup, atOnce ? 0 : UPLOAD_DELAY_MS);
}

function startTimer(own: Backup, delayMs: number) {
  own.timer ??= setTimeout(() => {
    own.timer = null;
    void upload(own);
  }, delayMs);
}

async function upload(own: Backup): Promise<void> {
  if (own.uploading || own.queue.size === 0) return;
  own.uploading = true;
  let nextDelay = RETRY_DELAY_MS;
  try {
    await uploadQueue(own, createAccountClient());
    nextDelay = 0; // keys queued meanwhile have waited long enough
  } catch (error) {
    if (isNotFound(error)) serverKeepsNoBackups = true;
    log('backing up chat keys failed', { error: String(error) });
    own.seen.clear();
  } finally {
    own.uploading = false;
    if (own === accountBackup() && own.queue.size > 0 && !serverKeepsNoBackups) startTimer(own, nextDelay);
  }
}

const isNotFound = (error: unknown) => error instanceof ApiError && error.status === 404;

async function uploadQueue(own: Backup, account: AccountClient): Promise<void> {
  const accountKey = await getAccountKey().catch(() => null);
  const index = accountKey && (await readIndex(own, account, INDEX_LIFETIME_MS));
  if (!accountKey || !index) throw new Error('the account key or the list of backups is missing');
  const pause = createPeriodicYield();
  const waiting: { entry: ChatKeyToBackUp; item: BackupItem }[] = [];
  for (const [entryId, entry] of own.queue) {
    const { conversationId, slot, keyVersion, kid, key } = entry;
    const held = index.get(entryId);
    // If the server has another key of the same version, that one counts.
    if (held && (held.keyId !== kid || held.accountKeyId === accountKey.kid)) {
      own.queue.delete(entryId);
      continue;
    }
    const context = { conversationId, slot, keyVersion, keyId: kid };
    const nonce = randomBytes(24);
    const sealed = {
      n: bytesToBase64(nonce),
      c: bytesToBase64(aeadSeal(accountKey.key, nonce, key, sealLabel(context))),
    };
    waiting.push({ entry, item: { ...context, accountKeyId: accountKey.kid, sealed } });
    await pause();
  }

  for (let start = 0; start < waiting.length; start += ITEMS_PER_UPLOAD) {
    const batch = waiting.slice(start, start + ITEMS_PER_UPLOAD);
    let refusal: unknown;
    try {
      await account.post('/account-keys/chat-keys', { items: batch.map(({ item }) => item) });
    } catch (error) {
      if (isRetriableRequestFailure(error)) throw error;
      refusal = error; // the same items would be rejected again; they return to the queue when they are next used
    }
    for (const { entry, item } of batch) {
      const entryId = entryIdOf(entry);
      if (own.queue.get(entryId) === entry) own.queue.delete(entryId);
      if (!refusal) index.set(entryId, item);
    }
    if (refusal) throw refusal;
  }
}

/** Returns the server's backups by entry, or null if it keeps none. Rejects if the request fails. */
async function readIndex(
  own: Backup,
  account: AccountClient,
  maxAgeMs: number,
): Promise<Map<string, BackupItem> | null> {
  if (own.index && !isOver(own.index.at, maxAgeMs)) return own.index.entries;
  if (serverKeepsNoBackups) return null;
  own.indexLoad ??= loadIndex(account)
    .then((entries) => {
      own.index = { entries, at: Date.now() };
      return entries;
    })
    .catch((error) => {
      if (isNotFound(error)) serverKeepsNoBackups = true;
      else throw error;
      return null;
    })
    .finally(() => {
      own.indexLoad = null;
    });
  return own.indexLoad;
}

async function loadIndex(account: AccountClient): Promise<Map<string, BackupItem>> {
  const entries = new Map<string, BackupItem>();
  let path = '/account-keys/chat-keys?limit=500';
  for (let page = 0; page < MAX_INDEX_PAGES; page++) {
    const { items, next } = await account.get<{ items: BackupItem[]; next?: string }>(path);
    for (const item of items) entries.set(entryIdOf(item), item);
    if (!next) break;
    path = apiPath`/account-keys/chat-keys?limit=500&after=${next}`;
  }
  return entries;
}

/** Returns the backups that are encrypted with another account key. */
export async function listOutdatedKeyBackups(accountKeyId: string) {
  const own = accountBackup();
  own.seen.clear(); // offered under the previous account key
  const index = await readIndex(own, createAccountClient(), 0);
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
  if (serverKeepsNoBackups) return null;
  const own = accountBackup();
  const account = createAccountClient();
  const entryId = entryIdOf({ conversationId, slot, keyVersion });
  let item = (await readIndex(own, account, INDEX_LIFETIME_MS))?.get(entryId);
  if (!item && own.index && isOver(own.index.at, INDEX_FRESH_MS)) {
    item = (await readIndex(own, account, 0))?.get(entryId);
  }
  if (!item) return null;
  const accountKey = await getAccountKeyById(item.accountKeyId);
  if (!accountKey) return null;
  try {
    const { n, c } = item.sealed;
    const key = aeadOpen(accountKey.key, base64ToBytes(n), base64ToBytes(c), sealLabel(item));
    return { kid: item.keyId, key };
  } catch (error) {
    log('a backed-up key could not be decrypted', { conversationId, keyVersion, error: String(error) });
    return null;
  }
}
