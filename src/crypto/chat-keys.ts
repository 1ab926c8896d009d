import { perAccount } from '@/core/account-store';
import { createPeriodicYield } from '@/platform/periodic-yield';
import { isRetriableRequestFailure } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { onChannelEvent, onServerEventAlways } from '@/session/server-events';
import { listChatsWith } from '@/storage/conversations';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver, timeLeft } from '@/tools/is-over';
import { createListeners } from '@/tools/listeners';
import { parseJson } from '@/tools/parse-json';
import { type AccountClient, createAccountClient } from './account-client';
import { setBackupRenewal } from './account-key';
import { ensureDeviceRegistered } from './device-registration';
import { invalidateE2eState, lookUpE2eState, requireEncryption } from './e2e-state';
import type { SealedKeyEnvelope } from './envelopes';
import {
  type ChatKeyId,
  listOutdatedKeyBackups,
  listPendingKeyBackups,
  queueChatKeyBackup,
  restoreChatKeyFromBackup,
  uploadBackups,
} from './key-backup';
import { decryptKeyEnvelope, type KeySender } from './key-envelopes';
import { getOrCreateDeviceIdentity, withKeyLock } from './key-store';
import { readStoredKey, type VersionedKey, writeStoredKey } from './stored-keys';

/**
 * Versioned keys of a chat. The server reports which version is active and which device lacks which, and
 * relays the encrypted envelopes. A chat has several independent sequences of keys ("slots"): the empty one
 * for messages, "meta" for titles and descriptions, "bot:" and a bot's id for what that bot writes.
 */
export type ChatKey = VersionedKey;

const log = createDevLogger('chat-keys');

const KEY_REQUEST_INTERVAL_MS = 60_000;
/** A long history with a missing key requests it once, not once per message. */
const MISS_LIFETIME_MS = 10_000;
/** No event reports that an unresponsive server is back. Each delay is twice as long as the last. */
const FIRST_RETRY_DELAY_MS = 15_000;
/** How long a sender waits for the active key before switching to a new one. */
const ACTIVE_KEY_TIMEOUT_MS = 30_000;
const MAX_REPORTED_KEYS = 50;

/** What this device knows about a key that it lacks. */
interface MissingKey {
  conversationId: string;
  /** When the last attempt to get it failed. */
  failedAt?: number;
  /** Runs the next automatic attempt. */
  retryTimer?: ReturnType<typeof setTimeout>;
  retryDelayMs?: number;
  /** The id of a received key that could not be decrypted, and whether the server was informed. */
  undecryptable?: { keyId: string; isReported: boolean };
  /** Since when messages have been waiting for it. */
  missingSince?: number;
  /** When a sender last gave up waiting and tried to switch to the next version. */
  replacedAt?: number;
}

const chatMemory = perAccount(() => ({
  /** By chat: when a key was last requested from its members. */
  requestedAt: new Map<string, number>(),
  /** By chat, slot and version, until the key is there. */
  missing: new Map<string, MissingKey>(),
}));

/** Fires when messages that could not be decrypted before may be readable now. */
export const { on: onChatKeysChanged, emit: announceKeys } = createListeners<[conversationId: string]>();

/** Calls `decrypt` now and whenever keys of the chat arrive, until the returned function is called. */
export function decryptOnChatKeysChange(conversationId: string, decrypt: () => unknown): () => void {
  decrypt();
  return onChatKeysChanged((changedId) => {
    if (changedId === conversationId) decrypt();
  });
}

/** Allows missing keys to be requested again immediately: after reconnecting, or when the chat is opened. */
export function resetKeyRequestDelays(conversationId?: string) {
  const { requestedAt, missing } = chatMemory();
  for (const key of missing.values()) {
    if (key.failedAt === undefined || (conversationId && key.conversationId !== conversationId)) continue;
    key.failedAt = 0;
    key.retryDelayMs = undefined;
    requestedAt.delete(key.conversationId);
  }
}

/** Call it when another device has requested keys of the chat: members share them with all devices. */
export function delayKeyRequest(conversationId: string) {
  chatMemory().requestedAt.set(conversationId, Date.now());
}

let localOnlyDepth = 0;

/** While the task runs, nothing in the app fetches keys for reading: a push handler has little time. */
export async function withLocalKeysOnly<T>(task: () => Promise<T>): Promise<T> {
  localOnlyDepth++;
  try {
    return await task();
  } finally {
    localOnlyDepth--;
  }
}

/** Returns the name under which devices store the key. "_b_" precedes the bot's id, or nothing for "meta". */
export const getStoreId = (conversationId: string, slot: string) =>
  slot ? `${conversationId}_b_${slot.slice('bot:'.length)}` : conversationId;

const getMissingKeyId = (conversationId: string, keyVersion: number, slot: string) =>
  `${conversationId}|${slot}|${keyVersion}`;

function getOrCreateMissingKey(conversationId: string, keyVersion: number, slot: string): MissingKey {
  const { missing } = chatMemory();
  const missingKeyId = getMissingKeyId(conversationId, keyVersion, slot);
  const key = missing.get(missingKeyId) ?? { conversationId };
  missing.set(missingKeyId, key);
  return key;
}

const listMissingKeys = (conversationId: string) =>
  [...chatMemory().missing.values()].filter((key) => key.conversationId === conversationId);

/** Reads a key from this device, and queues its backup unless that was done before. */
async function readKey(
  account: AccountClient,
  conversationId: string,
  keyVersion: number,
  slot: string,
): Promise<ChatKey | null> {
  const key = await readStoredKey(getStoreId(conversationId, slot), keyVersion);
  account.throwIfChanged();
  if (key) queueChatKeyBackup({ conversationId, slot, ...key });
  return key;
}

async function requeueBackups(keys: ChatKeyId[]) {
  const account = createAccountClient();
  for (const { conversationId, keyVersion, slot } of keys) {
    await readKey(account, conversationId, keyVersion, slot);
  }
}

setBackupRenewal(async ({ kid }) => {
  await requeueBackups(await listOutdatedKeyBackups(kid));
  await uploadBackups();
});

onChannelEvent('connected', () => requeueBackups(listPendingKeyBackups()));

export async function storeKey(account: AccountClient, conversationId: string, slot: string, key: ChatKey) {
  await writeStoredKey(account, getStoreId(conversationId, slot), key).catch((error) => {
    // The server keeps it in an envelope or a backup for the next start.
    log('storing a key failed', { conversationId, error: String(error) });
  });
  account.throwIfChanged();
  chatMemory().missing.delete(getMissingKeyId(conversationId, key.keyVersion, slot));
  if (!slot) requireEncryption(conversationId);
  queueChatKeyBackup({ conversationId, slot, ...key }, { immediate: true });
}

/** Returns the key for reading from any available source. The caller has to compare its id. */
export async function getChatKey(
  conversationId: string,
  keyVersion: number,
  slot = '',
): Promise<ChatKey | null> {
  const account = createAccountClient();
  const stored = await readKey(account, conversationId, keyVersion, slot);
  if (stored || localOnlyDepth > 0) return stored;
  const { failedAt = 0 } = getOrCreateMissingKey(conversationId, keyVersion, slot);
  if (!isOver(failedAt, MISS_LIFETIME_MS)) return null;
  return fetchKey(account, conversationId, keyVersion, slot);
}

export function getMetaKey(conversationId: string, keyVersion: number): Promise<ChatKey | null> {
  return getChatKey(conversationId, keyVersion, 'meta');
}

/** Returns the key for writing, even if an attempt to get it has only just failed. */
export async function getKeyForWriting(
  account: AccountClient,
  conversationId: string,
  keyVersion: number,
  slot: string,
): Promise<ChatKey | null> {
  const stored = await readKey(account, conversationId, keyVersion, slot);
  return stored ?? fetchKey(account, conversationId, keyVersion, slot);
}

/** Checks this device's envelopes, then the backup, and finally requests the key from the other members. */
function fetchKey(
  account: AccountClient,
  conversationId: string,
  keyVersion: number,
  slot: string,
): Promise<ChatKey | null> {
  return withKeyLock(`e2e_pull_${conversationId}`, async () => {
    const read = () => readKey(account, conversationId, keyVersion, slot);
    /** Schedules another attempt if the request may succeed later. */
    const handleFailure = (error: unknown) => {
      log('looking for a key failed', { conversationId, error: String(error) });
      if (!isRetriableRequestFailure(error)) return null;
      const key = getOrCreateMissingKey(conversationId, keyVersion, slot);
      const delayMs = key.retryDelayMs ?? FIRST_RETRY_DELAY_MS;
      clearTimeout(key.retryTimer);
      key.retryTimer = setTimeout(() => {
        key.retryDelayMs = 2 * delayMs;
        fetchKey(account, conversationId, keyVersion, slot).catch(() => {}); // another user has signed in
      }, delayMs);
      return null;
    };
    const stored = await read();
    if (stored) return stored;
    try {
      await pullEnvelopes(account, conversationId);
    } catch (error) {
      getOrCreateMissingKey(conversationId, keyVersion, slot).failedAt = Date.now();
      return handleFailure(error);
    }
    const pulled = await read();
    if (pulled) return pulled;

    const restored = await restoreChatKeyFromBackup(conversationId, keyVersion, slot).catch(handleFailure);
    if (restored) {
      const key = { keyVersion, ...restored };
      await storeKey(account, conversationId, slot, key);
      announceKeys(conversationId);
      return key;
    }
    getOrCreateMissingKey(conversationId, keyVersion, slot).failedAt = Date.now();
    void requestKeyFromMembers(account, conversationId);
    return null;
  });
}

/**
 * Also reports received keys that could not be decrypted. A server that supports `unopened` treats them as
 * missing and does not accept them from the same senders again.
 */
async function requestKeyFromMembers(account: AccountClient, conversationId: string): Promise<void> {
  const { requestedAt } = chatMemory();
  const undecryptableKeys = listMissingKeys(conversationId).flatMap(
    ({ undecryptable }) => undecryptable ?? [],
  );
  const isRecent = !isOver(requestedAt.get(conversationId) ?? 0, KEY_REQUEST_INTERVAL_MS);
  if (isRecent && undecryptableKeys.every(({ isReported }) => isReported)) return;
  requestedAt.set(conversationId, Date.now());
  for (const key of undecryptableKeys) key.isReported = true;
  const keyIds = undecryptableKeys.slice(-MAX_REPORTED_KEYS).map(({ keyId }) => keyId);
  try {
    const { deviceId } = await ensureDeviceRegistered();
    const path = apiPath`/conversations/${conversationId}/e2e/request-key`;
    const query = keyIds.length > 0 ? apiPath`?unopened=${keyIds.join(',')}` : '';
    await account.post(path + query, { deviceId });
  } catch (error) {
    log('requesting a key from the members failed', { conversationId, error: String(error) });
  }
}

/**
 * Requests missing keys in all chats with a user who has come online and may be the only one to have them.
 */
async function requestMissingKeysFromUser(userId: string): Promise<void> {
  const account = createAccountClient();
  const { requestedAt, missing } = chatMemory();
  const hasMissingKey = (id: string) => listMissingKeys(id).some(({ failedAt }) => failedAt !== undefined);
  if (missing.size === 0) return;
  for (const { conversationId, type } of await listChatsWith(userId)) {
    if (!hasMissingKey(conversationId)) continue;
    if (type === 'direct') requestedAt.delete(conversationId);
    // In a large group, someone comes online all the time: its members still receive at most one request per
    // minute.
    setTimeout(
      () => {
        if (hasMissingKey(conversationId)) void requestKeyFromMembers(account, conversationId);
      },
      timeLeft(requestedAt.get(conversationId) ?? 0, KEY_REQUEST_INTERVAL_MS),
    );
  }
}

interface ReceivedEnvelope {
  keyVersion: number;
  keyId: string | null;
  slot?: string | null;
  encryptedKey: string;
  senderSigningPublicKey?: string | null;
}

/**
 * Stores every key that members' devices have encrypted for this device. If such an envelope cannot be
 * decrypted and its key was missed before, requests the key again.
 */
export async function pullEnvelopes(account: AccountClient, conversationId: string): Promise<void> {
  // Runs in parallel with the request for the envelopes.
  const sendersPromise = findSenders(account, conversationId).catch(() => []);
  const { deviceId } = await ensureDeviceRegistered();
  const { envelopes } = await account.get<{ envelopes: ReceivedEnvelope[] }>(
    apiPath`/conversations/${conversationId}/key-envelopes/mine?deviceId=${deviceId}`,
  );
  const identity = await getOrCreateDeviceIdentity();
  // The chat's state lacks devices that have signed out since, or whose users have left the chat.
  const formerSenders = envelopes.flatMap(({ encryptedKey, senderSigningPublicKey }) =>
    senderSigningPublicKey
      ? { deviceId: getSenderId(encryptedKey), signingPublicKey: senderSigningPublicKey }
      : [],
  );
  let senders = [...(await sendersPromise), ...formerSenders];
  let areSendersRefreshed = false;
  const pause = createPeriodicYield();
  let hasNewKeys = false;
  let needsKeyRequest = false;
  for (const { keyVersion, keyId, slot, encryptedKey } of envelopes) {
    if (!keyId) continue;
    const existing = await readStoredKey(getStoreId(conversationId, slot ?? ''), keyVersion);
    if (existing?.kid === keyId) continue;
    if (!areSendersRefreshed && !hasKnownSender(senders, encryptedKey)) {
      // The sender may have signed in only a moment ago.
      const members = await findSenders(account, conversationId, { force: true }).catch(() => []);
      senders = [...members, ...senders];
      areSendersRefreshed = true;
    }
    const context = { conversationId, keyVersion, keyId, recipientDeviceId: deviceId };
    const key = await decryptKeyEnvelope(encryptedKey, context, identity, senders).catch((error) => {
      log('an envelope could not be decrypted', { conversationId, keyVersion, error: String(error) });
      return null;
    });
    if (key) {
      await storeKey(account, conversationId, slot ?? '', key);
      hasNewKeys = true;
    } else if (hasKnownSender(senders, encryptedKey)) {
      const missingKey = getOrCreateMissingKey(conversationId, keyVersion, slot ?? '');
      if (missingKey.undecryptable?.keyId !== keyId) {
        missingKey.undecryptable = { keyId, isReported: false };
        needsKeyRequest ||= missingKey.failedAt !== undefined;
      }
    }
    await pause();
  }
  if (hasNewKeys) announceKeys(conversationId);
  if (needsKeyRequest) void requestKeyFromMembers(account, conversationId);
}

async function findSenders(
  account: AccountClient,
  conversationId: string,
  options?: { force: true },
): Promise<KeySender[]> {
  const state = await lookUpE2eState(account, conversationId, options);
  return [...(state?.devices ?? []), ...(state?.bots ?? [])];
}

const getSenderId = (encryptedKey: string) => (parseJson(encryptedKey) as SealedKeyEnvelope | null)?.sd ?? '';

/** An envelope from an unknown device cannot be verified, which does not make it invalid. */
function hasKnownSender(senders: KeySender[], encryptedKey: string) {
  const senderId = getSenderId(encryptedKey);
  return senders.some(({ deviceId }) => deviceId === senderId);
}

/**
 * Returns whether to switch to the next key version because the active key is unavailable: its envelope
 * cannot be decrypted, or no one has provided it for a while. After returning true, it returns false for a
 * minute: the server may reject the next version.
 */
export function shouldReplaceKey(conversationId: string, keyVersion: number, slot: string): boolean {
  const key = getOrCreateMissingKey(conversationId, keyVersion, slot);
  key.missingSince ??= Date.now();
  if (!key.undecryptable && !isOver(key.missingSince, ACTIVE_KEY_TIMEOUT_MS)) return false;
  if (!isOver(key.replacedAt ?? 0, KEY_REQUEST_INTERVAL_MS)) return false;
  key.replacedAt = Date.now();
  return true;
}

/** Fetches new keys. Call it when there are new envelopes, or when a new version is active. Never rejects. */
export async function onE2eUpdated(conversationId: string): Promise<void> {
  const account = createAccountClient();
  invalidateE2eState(conversationId);
  try {
    await withKeyLock(`e2e_pull_${conversationId}`, () => pullEnvelopes(account, conversationId));
  } catch (error) {
    log('fetching new keys failed', { conversationId, error: String(error) });
  }
}

onServerEventAlways('conversation.e2e_updated', (event) => onE2eUpdated(event.conversationId));
onServerEventAlways('presence.online', (event) => requestMissingKeysFromUser(event.userId));
