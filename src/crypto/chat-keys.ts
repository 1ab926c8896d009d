import { perAccount } from '@/core/account-store';
import { startPacing } from '@/platform/pacing';
import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { onChannelEvent, onServerEventAlways } from '@/session/server-events';
import { listChatsWith } from '@/storage/conversations';
import { createDevLogger } from '@/tools/dev-logger';
import { createListeners } from '@/tools/listeners';
import { parseJson } from '@/tools/parse-json';
import { setBackupRenewal } from './account-key';
import { type AccountWork, beginAccountWork } from './account-work';
import { ensureDeviceRegistered } from './device-registration';
import {
  type E2eState,
  invalidateE2eState,
  isKeyedChat,
  lookUpE2eState,
  type MemberDevice,
  rememberKeyedChat,
} from './e2e-state';
import {
  type KeyPlace,
  listLeftKeys,
  listOtherBackups,
  queueChatKeyBackup,
  restoreChatKeyFromBackup,
  uploadBackups,
} from './key-backup';
import { newVersionedKey, openKeyEnvelope, type PublicDevice, sealKeyToDevices } from './key-handover';
import { getOrCreateDeviceIdentity, withKeyLock } from './key-store';
import { readStoredKey, type VersionedKey, writeStoredKey } from './stored-keys';

export { invalidateE2eState } from './e2e-state';

/**
 * The keys of a chat, in numbered versions. The server says which version is active, which device lacks which,
 * and passes sealed envelopes on. A chat has several independent lines of keys ("slots"): the empty one for
 * messages, "meta" for titles and descriptions, "bot:" and a bot's id for what that bot writes.
 */
export type ChatKey = VersionedKey;

const log = createDevLogger('chat-keys');

const MAX_ATTEMPTS = 3;
/** 409 and 400: another device made the version. 403: a device that the state names has left. */
const LOST_RACE = [409, 400, 403];
const ENVELOPES_PER_REQUEST = 200;
const KEY_REQUEST_INTERVAL_MS = 60_000;
/** A long history under a missing key asks for it once, not once for each message. */
const MISS_LIFETIME_MS = 10_000;
/** Somebody who writes waits so long for a key that nobody gives him. */
const PATIENCE_MS = 30_000;
const UNOPENED_PER_REQUEST = 50;

export class E2eKeyUnavailableError extends Error {
  override name = 'E2eKeyUnavailableError';
  constructor() {
    super('Ключ шифрования этого чата ещё не получен. Попробуйте через минуту.');
  }
}

/** What the server tells of a line of keys. */
interface LineState extends Pick<E2eState, 'keyVersion' | 'devices'> {
  /** Absent where it tells no more than the version. */
  keyId?: string | null;
  rotationNeeded?: boolean;
}

interface KeyLine {
  slot: string;
  /** Held by who chooses or makes the key to write with. */
  lock: string;
  /** Null for a chat without such keys. */
  readState(
    account: AccountWork,
    conversationId: string,
    options: { force: boolean },
  ): Promise<LineState | null>;
  envelopesPath(conversationId: string): string;
  activatePath(conversationId: string): string;
}

const MESSAGE_KEYS: KeyLine = {
  slot: '',
  lock: 'e2e_send_',
  async readState(account, id, options) {
    const state = await lookUpE2eState(account, id, options);
    return state && (state.keyVersion !== null || state.eligible) ? state : null;
  },
  envelopesPath: (id) => apiPath`/conversations/${id}/key-envelopes`,
  activatePath: (id) => apiPath`/conversations/${id}/e2e/activate`,
};

const META_KEYS: KeyLine = {
  slot: 'meta',
  lock: 'e2e_meta_',
  readState: (account, id) => account.get<LineState>(apiPath`/conversations/${id}/e2e/slot/meta`),
  envelopesPath: (id) => apiPath`/conversations/${id}/e2e/slot/meta/envelopes`,
  activatePath: (id) => apiPath`/conversations/${id}/e2e/slot/meta/activate`,
};

/** What this device knows of a key that it lacks. */
interface MissingKey {
  conversationId: string;
  /** When it was last looked for. */
  missedAt?: number;
  /** The id of one that came and did not open, and whether the server knows. */
  unopened?: { keyId: string; isTold: boolean };
  /** Since when it is lacking to write with, and when it was last given up. */
  lackedSince?: number;
  givenUpAt?: number;
}

const chatMemory = perAccount(() => ({
  /** By chat: when its members were last asked for a key. */
  requestedAt: new Map<string, number>(),
  /** By chat, slot and version, until the key is there. */
  missing: new Map<string, MissingKey>(),
}));

const { on, tell: announceKeys } = createListeners<[conversationId: string]>();

/** Messages that could not be opened before may open now. */
export const onChatKeysChanged = on;

/** Opens something of a chat now, and again whenever its keys come, until the answer is called. */
export function openWithChatKeys(conversationId: string, open: () => unknown): () => void {
  open();
  return onChatKeysChanged((changedId) => {
    if (changedId === conversationId) open();
  });
}

/**
 * What was looked for in vain is looked and asked for again: after a time without connection, or when the chat is
 * opened.
 */
export function forgetMissedKeys(conversationId?: string) {
  const { requestedAt, missing } = chatMemory();
  for (const key of missing.values()) {
    if (key.missedAt === undefined || (conversationId && key.conversationId !== conversationId)) continue;
    key.missedAt = 0;
    requestedAt.delete(key.conversationId);
  }
}

let localOnlyDepth = 0;

/** Meanwhile nobody fetches a key for reading, other work neither: a push has only moments. */
export async function withLocalKeysOnly<T>(task: () => Promise<T>): Promise<T> {
  localOnlyDepth++;
  try {
    return await task();
  } finally {
    localOnlyDepth--;
  }
}

/** Keys are stored under these names on every device; "meta" has nothing after the mark. */
const storeIdOf = (conversationId: string, slot: string) =>
  slot ? `${conversationId}_b_${slot.slice(4)}` : conversationId;

const missIdOf = (conversationId: string, keyVersion: number, slot: string) =>
  `${conversationId}|${slot}|${keyVersion}`;

function missingKey(conversationId: string, keyVersion: number, slot: string): MissingKey {
  const { missing } = chatMemory();
  const missId = missIdOf(conversationId, keyVersion, slot);
  const key = missing.get(missId) ?? { conversationId };
  missing.set(missId, key);
  return key;
}

const missingKeysOf = (conversationId: string) =>
  [...chatMemory().missing.values()].filter((key) => key.conversationId === conversationId);

async function readKey(
  account: AccountWork,
  conversationId: string,
  keyVersion: number,
  slot: string,
): Promise<ChatKey | null> {
  const key = await readStoredKey(storeIdOf(conversationId, slot), keyVersion);
  account.check();
  if (key) queueChatKeyBackup({ conversationId, slot, ...key });
  return key;
}

async function offerAgain(keys: KeyPlace[]) {
  const account = beginAccountWork();
  for (const { conversationId, keyVersion, slot } of keys) {
    await readKey(account, conversationId, keyVersion, slot);
  }
}

setBackupRenewal(async ({ kid }) => {
  await offerAgain(await listOtherBackups(kid));
  await uploadBackups();
});

onChannelEvent('connected', () => offerAgain(listLeftKeys()));

async function storeKey(account: AccountWork, conversationId: string, slot: string, key: ChatKey) {
  await writeStoredKey(account, storeIdOf(conversationId, slot), key);
  account.check();
  chatMemory().missing.delete(missIdOf(conversationId, key.keyVersion, slot));
  if (!slot) rememberKeyedChat(conversationId);
  queueChatKeyBackup({ conversationId, slot, ...key }, { atOnce: true });
}

/** The key for reading, from wherever it can be had. Its id is the caller's to compare. */
export async function getChatKey(
  conversationId: string,
  keyVersion: number,
  slot = '',
): Promise<ChatKey | null> {
  const account = beginAccountWork();
  const stored = await readKey(account, conversationId, keyVersion, slot);
  if (stored || localOnlyDepth > 0) return stored;
  const { missedAt = 0 } = missingKey(conversationId, keyVersion, slot);
  if (Date.now() - missedAt < MISS_LIFETIME_MS) return null;
  return fetchKey(account, conversationId, keyVersion, slot);
}

export function getMetaKey(conversationId: string, keyVersion: number): Promise<ChatKey | null> {
  return getChatKey(conversationId, keyVersion, META_KEYS.slot);
}

/** Looks into this device's envelopes, then into the backup, and at last asks the other members. */
function fetchKey(
  account: AccountWork,
  conversationId: string,
  keyVersion: number,
  slot: string,
): Promise<ChatKey | null> {
  return withKeyLock(`e2e_pull_${conversationId}`, async () => {
    const read = () => readKey(account, conversationId, keyVersion, slot);
    const stored = await read();
    if (stored) return stored;
    try {
      await pullEnvelopes(account, conversationId);
    } catch (error) {
      log('envelopes could not be fetched', { conversationId, error: String(error) });
      missingKey(conversationId, keyVersion, slot).missedAt = Date.now();
      return null;
    }
    const pulled = await read();
    if (pulled) return pulled;

    const restored = await restoreChatKeyFromBackup(conversationId, keyVersion, slot);
    if (restored) {
      const key = { keyVersion, ...restored };
      await storeKey(account, conversationId, slot, key);
      announceKeys(conversationId);
      return key;
    }
    missingKey(conversationId, keyVersion, slot).missedAt = Date.now();
    void askMembers(account, conversationId);
    return null;
  });
}

/** A server that knows `unopened` counts these keys as lacking, and takes them only from others than before. */
async function askMembers(account: AccountWork, conversationId: string): Promise<void> {
  const { requestedAt } = chatMemory();
  const bad = missingKeysOf(conversationId).flatMap(({ unopened }) => unopened ?? []);
  const isRecent = Date.now() - (requestedAt.get(conversationId) ?? 0) < KEY_REQUEST_INTERVAL_MS;
  if (isRecent && bad.every(({ isTold }) => isTold)) return;
  requestedAt.set(conversationId, Date.now());
  for (const key of bad) key.isTold = true;
  const keyIds = bad.slice(-UNOPENED_PER_REQUEST).map(({ keyId }) => keyId);
  try {
    const { deviceId } = await ensureDeviceRegistered();
    const path = apiPath`/conversations/${conversationId}/e2e/request-key`;
    const complaint = keyIds.length > 0 ? apiPath`?unopened=${keyIds.join(',')}` : '';
    await account.post(path + complaint, { deviceId });
  } catch (error) {
    log('the members were not asked for a key', { conversationId, error: String(error) });
  }
}

/** Whoever comes online may have a key that nobody could give before. */
async function askNewcomer(userId: string): Promise<void> {
  const account = beginAccountWork();
  const { requestedAt, missing } = chatMemory();
  const isLacking = (id: string) => missingKeysOf(id).some(({ missedAt }) => missedAt !== undefined);
  if (missing.size === 0) return;
  for (const { conversationId, type } of await listChatsWith(userId)) {
    if (!isLacking(conversationId)) continue;
    if (type === 'direct') requestedAt.delete(conversationId);
    // In a large group somebody comes all the time: its members are still asked at most once a minute.
    const waitMs = (requestedAt.get(conversationId) ?? 0) + KEY_REQUEST_INTERVAL_MS - Date.now();
    setTimeout(() => {
      if (isLacking(conversationId)) void askMembers(account, conversationId);
    }, waitMs);
  }
}

interface ReceivedEnvelope {
  keyVersion: number;
  keyId: string | null;
  slot?: string | null;
  encryptedKey: string;
}

/**
 * Keeps every key that was sealed to this device by a device the chat's state names. What such a device has sealed badly
 * is asked for again if it was looked for.
 */
async function pullEnvelopes(account: AccountWork, conversationId: string): Promise<void> {
  // The answer comes with that about the envelopes, or before.
  const known = findSenders(account, conversationId).catch(() => []);
  const { deviceId } = await ensureDeviceRegistered();
  const { envelopes } = await account.get<{ envelopes: ReceivedEnvelope[] }>(
    apiPath`/conversations/${conversationId}/key-envelopes/mine?deviceId=${deviceId}`,
  );
  const identity = await getOrCreateDeviceIdentity();
  let senders = await known;
  let areNewest = false;
  const pause = startPacing();
  let storedCount = 0;
  let isLacking = false;
  for (const { keyVersion, keyId, slot, encryptedKey } of envelopes) {
    if (!keyId) continue;
    const held = await readStoredKey(storeIdOf(conversationId, slot ?? ''), keyVersion);
    if (held?.kid === keyId) continue;
    if (!areNewest && !isFromAny(senders, encryptedKey)) {
      // Somebody may have signed in a moment ago.
      senders = await findSenders(account, conversationId, { force: true }).catch(() => senders);
      areNewest = true;
    }
    let key: ChatKey | null = null;
    try {
      const context = { conversationId, keyVersion, keyId, recipientDeviceId: deviceId };
      key = openKeyEnvelope(encryptedKey, context, identity, senders);
      await storeKey(account, conversationId, slot ?? '', key);
      storedCount++;
    } catch (error) {
      log('no key from an envelope', { conversationId, keyVersion, error: String(error) });
      const missing = missingKey(conversationId, keyVersion, slot ?? '');
      // A good one that finds no room on the device stays on the server until there is some.
      if (!key && isFromAny(senders, encryptedKey) && missing.unopened?.keyId !== keyId) {
        missing.unopened = { keyId, isTold: false };
        isLacking ||= missing.missedAt !== undefined;
      }
    }
    await pause();
  }
  if (storedCount > 0) announceKeys(conversationId);
  if (isLacking) void askMembers(account, conversationId);
}

async function findSenders(
  account: AccountWork,
  conversationId: string,
  options?: { force: true },
): Promise<PublicDevice[]> {
  const state = await lookUpE2eState(account, conversationId, options);
  return [...(state?.devices ?? []), ...(state?.bots ?? [])];
}

/** The envelope of a device that has gone cannot be checked, and is nobody's fault. */
function isFromAny(senders: PublicDevice[], encryptedKey: string) {
  const envelope = parseJson(encryptedKey) as { sd?: unknown } | null;
  return senders.some(({ deviceId }) => deviceId === envelope?.sd);
}

/**
 * Whether to write under a next version because the active key cannot be had: what came of it does not open, or nobody
 * has given it for a while. A server that does not take the next version is asked again after a minute.
 */
function giveUpKey(conversationId: string, keyVersion: number, { slot }: KeyLine): boolean {
  const key = missingKey(conversationId, keyVersion, slot);
  key.lackedSince ??= Date.now();
  if (!key.unopened && Date.now() - key.lackedSince < PATIENCE_MS) return false;
  if (Date.now() - (key.givenUpAt ?? 0) < KEY_REQUEST_INTERVAL_MS) return false;
  key.givenUpAt = Date.now();
  return true;
}

async function postKey(
  account: AccountWork,
  conversationId: string,
  line: KeyLine,
  key: ChatKey,
  devices: MemberDevice[],
): Promise<void> {
  const envelopes = await sealKeyToDevices(conversationId, key, devices);
  for (let start = 0; start < envelopes.length; start += ENVELOPES_PER_REQUEST) {
    await account.post(line.envelopesPath(conversationId), {
      keyVersion: key.keyVersion,
      keyId: key.kid,
      envelopes: envelopes.slice(start, start + ENVELOPES_PER_REQUEST),
    });
  }
}

/** Null when another device was faster or the members changed: start again from a fresh state. */
async function makeVersion(
  account: AccountWork,
  conversationId: string,
  line: KeyLine,
  keyVersion: number,
  devices: MemberDevice[],
): Promise<ChatKey | null> {
  const key = newVersionedKey(keyVersion);
  try {
    await postKey(account, conversationId, line, key, devices);
    await account.post(line.activatePath(conversationId), { keyVersion, keyId: key.kid });
  } catch (error) {
    if (error instanceof ApiError && LOST_RACE.includes(error.status)) return null;
    throw error;
  }
  await storeKey(account, conversationId, line.slot, key);
  if (line === MESSAGE_KEYS) {
    invalidateE2eState(conversationId);
    announceKeys(conversationId);
  }
  return key;
}

/** Gives devices the versions they lack, as far as this device has them. Never rejects. */
async function handOut(
  account: AccountWork,
  conversationId: string,
  line: KeyLine,
  devices: MemberDevice[],
): Promise<void> {
  for (const keyVersion of new Set(devices.flatMap(({ missingVersions }) => missingVersions))) {
    let receivers: MemberDevice[] = [];
    try {
      const key = await readStoredKey(storeIdOf(conversationId, line.slot), keyVersion);
      if (!key) continue; // once this device has it, its next message hands it out
      receivers = devices.filter(({ missingVersions }) => missingVersions.includes(keyVersion));
      if (receivers.length === 0) continue;
      // The state is cached: the next message need not do it again.
      for (const device of receivers) {
        device.missingVersions = device.missingVersions.filter((version) => version !== keyVersion);
      }
      await postKey(account, conversationId, line, key, receivers);
    } catch (error) {
      for (const device of receivers) device.missingVersions = [...device.missingVersions, keyVersion];
      log('a key was not handed out', { conversationId, keyVersion, error: String(error) });
    }
  }
}

/**
 * The key to write with; makes the first version, or the next one when the server asks for it or the active key cannot be
 * had: else any member could silence a chat.
 */
function ensureKey(account: AccountWork, conversationId: string, line: KeyLine): Promise<ChatKey | null> {
  return withKeyLock(line.lock + conversationId, async () => {
    let isGivenUp = false;
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
      const state = await line.readState(account, conversationId, { force: attempt > 0 });
      if (!state) return null;
      const { keyVersion, keyId, rotationNeeded, devices } = state;
      if (keyVersion !== null && !rotationNeeded) {
        const key =
          (await readKey(account, conversationId, keyVersion, line.slot)) ??
          (await fetchKey(account, conversationId, keyVersion, line.slot));
        if (key && (keyId === undefined || key.kid === keyId)) {
          void handOut(account, conversationId, line, devices);
          return key;
        }
        if (key) {
          await pullEnvelopes(account, conversationId);
          continue;
        }
        isGivenUp ||= giveUpKey(conversationId, keyVersion, line);
        if (!isGivenUp) break;
      }
      const made = await makeVersion(account, conversationId, line, (keyVersion ?? 0) + 1, devices);
      if (made) return made;
    }
    throw new E2eKeyUnavailableError();
  });
}

/** The key for a new message; null for a chat without end-to-end keys. */
export const ensureSendKey = (conversationId: string): Promise<ChatKey | null> =>
  ensureKey(beginAccountWork(), conversationId, MESSAGE_KEYS);

/** The key for titles and descriptions; null as in `ensureSendKey`. */
export async function ensureMetaKey(conversationId: string): Promise<ChatKey | null> {
  const account = beginAccountWork();
  if (await isChatEndToEnd(conversationId)) return ensureKey(account, conversationId, META_KEYS);
  if (await isKeyedChat(conversationId)) throw new E2eKeyUnavailableError();
  return null;
}

/**
 * Has the key at hand for messages that are written within the next `forMs`. A new one is made only when such a message
 * leaves.
 */
export async function lookUpSendKey(conversationId: string, forMs: number): Promise<void> {
  const state = await lookUpE2eState(beginAccountWork(), conversationId, { forMs }).catch(() => null);
  if (typeof state?.keyVersion === 'number')
    await getChatKey(conversationId, state.keyVersion).catch(() => null);
}

export async function isChatEndToEnd(conversationId: string): Promise<boolean> {
  const state = await lookUpE2eState(beginAccountWork(), conversationId).catch(() => null);
  return typeof state?.keyVersion === 'number';
}

/** Somebody lacks a key that this device may have. Never rejects. */
export async function serviceKeyRequest(conversationId: string): Promise<void> {
  const account = beginAccountWork();
  try {
    for (const line of [MESSAGE_KEYS, META_KEYS]) {
      const state = await line.readState(account, conversationId, { force: true });
      if (typeof state?.keyVersion !== 'number') return;
      await handOut(account, conversationId, line, state.devices);
    }
  } catch (error) {
    log('a request for keys was not served', { conversationId, error: String(error) });
  }
}

/** There are new envelopes for this device, or a new version is active. Never rejects. */
export async function onE2eUpdated(conversationId: string): Promise<void> {
  const account = beginAccountWork();
  invalidateE2eState(conversationId);
  try {
    await withKeyLock(`e2e_pull_${conversationId}`, () => pullEnvelopes(account, conversationId));
  } catch (error) {
    log('new keys were not fetched', { conversationId, error: String(error) });
  }
}

onServerEventAlways('conversation.e2e_key_needed', (event) => serviceKeyRequest(event.conversationId));
onServerEventAlways('conversation.e2e_updated', (event) => onE2eUpdated(event.conversationId));
onServerEventAlways('presence.online', (event) => askNewcomer(event.userId));
