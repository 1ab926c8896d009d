/**
 * Keeps every private key of this device in the system's secure store. Item names contain the account, so
 * that accounts used one after another never share keys. Nothing is deleted at sign-out.
 */
import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { deleteItem, getItem, setItem } from '@/platform/secure-store';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { parseJson } from '@/tools/parse-json';
import { type Curve, newKeyPair } from './curves';
import { bytesToBase64 } from './encoding';

/** Each half is 32 bytes in base64. */
export interface DeviceKeyPair {
  publicKey: string;
  privateKey: string;
}

interface OneTimePrekey extends DeviceKeyPair {
  consumedLocally: boolean;
}

const IDENTITY = 'device_identity_v1';
const SIGNING_IDENTITY = 'signing_identity_v1';
const SIGNED_PREKEY = 'signed_prekey_v1';
const ONE_TIME_PREKEYS = 'one_time_prekeys_v1';

/** Call it once, before the first `await`: the name contains the account, which may change. */
export function getItemName(name: string): string {
  return `${accountPrefix()}__${name.replace(/[^A-Za-z0-9_-]/g, '_')}`;
}

function accountPrefix(): string {
  const scope = getActiveAccountScope();
  return scope ? sanitizeAccountScope(scope) : 'anonymous';
}

const keyQueue = createKeyedQueue();

/**
 * Runs tasks with the same name one after another, even after a failure. A task must not request the lock it
 * runs under. Locks may be nested only in the order in which their modules import each other: "e2e_send_" or
 * "e2e_meta_" (writing-keys), then "e2e_pull_" (chat-keys), then "e2e_account", then those of single items.
 */
export function withKeyLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  // One queue per account: nothing waits for the requests of a user who has signed out.
  return keyQueue(`${accountPrefix()}__${name}`, task);
}

async function newPair(curve: Curve): Promise<DeviceKeyPair> {
  const { publicKey, privateKey } = await newKeyPair(curve);
  return { publicKey: bytesToBase64(publicKey), privateKey: bytesToBase64(privateKey) };
}

function isPair(value: unknown): value is DeviceKeyPair {
  const pair = value as DeviceKeyPair | null;
  return typeof pair?.publicKey === 'string' && typeof pair.privateKey === 'string';
}

async function readPair(item: string): Promise<DeviceKeyPair | null> {
  const stored = parseJson(await getItem(item));
  return isPair(stored) ? stored : null;
}

function getOrCreatePair(name: string, curve: Curve): Promise<DeviceKeyPair> {
  const item = getItemName(name);
  return withKeyLock(name, async () => {
    const stored = await readPair(item);
    if (stored) return stored;
    // Two tabs that start at the same time must not create two pairs.
    return withCrossTabLock(item, async () => {
      const existing = await readPair(item);
      if (existing) return existing;
      const pair = await newPair(curve);
      await setItem(item, JSON.stringify(pair));
      return pair;
    });
  });
}

/** Other devices encrypt keys for this identity. */
export const getOrCreateDeviceIdentity = () => getOrCreatePair(IDENTITY, 'X25519');
/** Signs the keys that this device shares. The private half is the seed. */
export const getOrCreateSigningIdentity = () => getOrCreatePair(SIGNING_IDENTITY, 'Ed25519');
export const getOrCreateSignedPrekey = () => getOrCreatePair(SIGNED_PREKEY, 'X25519');

/** Returns whether all the keys that the server knows this device by still exist. */
export async function hasDeviceKeys(): Promise<boolean> {
  const pairs = [IDENTITY, SIGNING_IDENTITY, SIGNED_PREKEY].map(getItemName).map(readPair);
  return (await Promise.all(pairs)).every((pair) => pair !== null);
}

/**
 * Returns the keys for a registration. The server never replaces the keys of a known device, so if one is
 * lost, this becomes a new device.
 */
export async function getOrCreateDeviceKeys() {
  const identityItem = getItemName(IDENTITY);
  if (!(await hasDeviceKeys())) await deleteItem(identityItem);
  return {
    identity: await getOrCreateDeviceIdentity(),
    signing: await getOrCreateSigningIdentity(),
    signedPrekey: await getOrCreateSignedPrekey(),
  };
}

async function readPrekeys(item: string): Promise<OneTimePrekey[]> {
  const pool = parseJson(await getItem(item));
  if (!Array.isArray(pool)) return [];
  return pool.filter(
    (entry) => isPair(entry) && typeof (entry as OneTimePrekey).consumedLocally === 'boolean',
  );
}

function updatePrekeys(change: (pool: OneTimePrekey[]) => OneTimePrekey[]): Promise<void> {
  const item = getItemName(ONE_TIME_PREKEYS);
  return withKeyLock(ONE_TIME_PREKEYS, () =>
    withCrossTabLock(item, async () => {
      await setItem(item, JSON.stringify(change(await readPrekeys(item))));
    }),
  );
}

/** Adds `count` prekeys to the pool and returns their public halves. */
export async function getOrCreateOneTimePrekeys(count: number): Promise<{ publicKey: string }[]> {
  if (count <= 0) return [];
  const pairs = await Promise.all(Array.from({ length: count }, () => newPair('X25519')));
  const added = pairs.map((pair) => ({ ...pair, consumedLocally: false }));
  await updatePrekeys((pool) => [...pool, ...added]);
  return added.map(({ publicKey }) => ({ publicKey }));
}

/** Returns null for a prekey that was used or never belonged to this device. */
export async function getOneTimePrekeyPrivateKey(publicKey: string): Promise<string | null> {
  const pool = await readPrekeys(getItemName(ONE_TIME_PREKEYS));
  return pool.find((prekey) => prekey.publicKey === publicKey && !prekey.consumedLocally)?.privateKey ?? null;
}

export function markOneTimePrekeyConsumedLocally(publicKey: string): Promise<void> {
  return updatePrekeys((pool) =>
    pool.map((prekey) => (prekey.publicKey === publicKey ? { ...prekey, consumedLocally: true } : prekey)),
  );
}

/** One per chat; keys are in base64. */
export interface DirectSessionState {
  conversationId: string;
  peerUserId: string;
  peerDeviceId: string;
  rootKey: string;
  sendChainKey: string;
  sendChainIndex: number;
  /** Produces the key of message `receiveChainIndex`, the next one expected. */
  receiveChainKey: string;
  receiveChainIndex: number;
  /** ISO-8601 */
  createdAt: string;
  /** Identifies the session. */
  originEphemeralPublicKey: string;
  /** How far previous sessions had advanced, by origin. What they have read can never be decrypted again. */
  earlierSessions?: Record<string, number>;
  pendingInitHeader: {
    senderIdentityPublicKey?: string;
    senderEphemeralPublicKey?: string;
    usedOneTimePrekeyPublicKey?: string | null;
  } | null;
}

export function saveSessionState(state: DirectSessionState): Promise<void> {
  return setItem(getItemName(`session_${state.conversationId}`), JSON.stringify(state));
}

export async function loadSessionState(conversationId: string): Promise<DirectSessionState | null> {
  return parseJson(await getItem(getItemName(`session_${conversationId}`))) as DirectSessionState | null;
}

/** Creates accessors for texts that are stored as they are, one for each id and version. */
function createVersionedAccessors(prefix: string) {
  const getName = (id: string, version: number) => getItemName(`${prefix}_${id}_v${version}`);
  return {
    get: (id: string, version: number) => getItem(getName(id, version)),
    set: (id: string, version: number, text: string) => setItem(getName(id, version), text),
  };
}

export const { get: getConversationKeyMaterial, set: setConversationKeyMaterial } =
  createVersionedAccessors('msgkey');
export const { get: getGroupMetadataKeyMaterial, set: setGroupMetadataKeyMaterial } =
  createVersionedAccessors('metakey');
export const { get: getSpaceNameKeyMaterial, set: setSpaceNameKeyMaterial } =
  createVersionedAccessors('spacekey');
export const { get: getContactAliasKeyMaterial, set: setContactAliasKeyMaterial } =
  createVersionedAccessors('contactaliaskey');
export const { get: getContactNoteKeyMaterial, set: setContactNoteKeyMaterial } =
  createVersionedAccessors('contactnotekey');
export const { get: getContactPhotoKeyMaterial, set: setContactPhotoKeyMaterial } =
  createVersionedAccessors('contactphotokey');
export const { get: getE2eChatKey, set: setE2eChatKey } = createVersionedAccessors('e2eck');

/** Returns whether the chat has ever had a key. If so, nothing may be sent to it unencrypted. */
export async function hasHadChatKey(conversationId: string): Promise<boolean> {
  return (await getItem(getItemName(`e2ehad_${conversationId}`))) !== null;
}

export function recordHadChatKey(conversationId: string): Promise<void> {
  return setItem(getItemName(`e2ehad_${conversationId}`), '1');
}
