import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { deleteItem, getItem, setItem } from '@/platform/secure-store';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { parseJson } from '@/tools/parse-json';
import { type Curve, newKeyPair } from './curves';
import { bytesToBase64 } from './encoding';

/**
 * Every private key of this device, in the system's secure store. The names carry the account, so that
 * people who sign in one after the other never meet each other's keys; nothing is deleted at sign-out.
 */

/** Both halves as base64 of 32 bytes. */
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

/** Take the name once, before the first wait: it must stay that of the account that asked. */
export function itemName(name: string): string {
  return `${accountPart()}__${name.replace(/[^A-Za-z0-9_-]/g, '_')}`;
}

function accountPart(): string {
  const scope = getActiveAccountScope();
  return scope ? sanitizeAccountScope(scope) : 'anonymous';
}

const inNameOrder = createKeyedQueue();

/**
 * Tasks of one name run one after the other, also after one that failed. A task must not ask for the lock it
 * runs under. Taken inside each other only in the order in which their modules import each other: "e2e_send_" or
 * "e2e_meta_" (writing-keys), then "e2e_pull_" (chat-keys), then "e2e_account", then those of single items.
 */
export function withKeyLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  // Nobody waits for the requests of somebody who has signed out.
  return inNameOrder(`${accountPart()}__${name}`, task);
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
  const item = itemName(name);
  return withKeyLock(name, async () => {
    const stored = await readPair(item);
    if (stored) return stored;
    // Two tabs that start together must not make two pairs.
    return withCrossTabLock(item, async () => {
      const made = await readPair(item);
      if (made) return made;
      const pair = await newPair(curve);
      await setItem(item, JSON.stringify(pair));
      return pair;
    });
  });
}

/** Keys are sealed to it. */
export const getOrCreateDeviceIdentity = () => getOrCreatePair(IDENTITY, 'X25519');
/** Signs the keys that this device hands out; the private half is the seed. */
export const getOrCreateSigningIdentity = () => getOrCreatePair(SIGNING_IDENTITY, 'Ed25519');
export const getOrCreateSignedPrekey = () => getOrCreatePair(SIGNED_PREKEY, 'X25519');

/** Whether everything is still there that the server knows this device by. */
export async function hasDeviceKeys(): Promise<boolean> {
  const pairs = [IDENTITY, SIGNING_IDENTITY, SIGNED_PREKEY].map(itemName).map(readPair);
  return (await Promise.all(pairs)).every((pair) => pair !== null);
}

/**
 * The keys for a registration. The server never replaces those of a device it knows, so with one of them lost
 * this becomes a new device.
 */
export async function getOrCreateDeviceKeys() {
  const identityItem = itemName(IDENTITY);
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

function changePrekeys(change: (pool: OneTimePrekey[]) => OneTimePrekey[]): Promise<void> {
  const item = itemName(ONE_TIME_PREKEYS);
  return withKeyLock(ONE_TIME_PREKEYS, () =>
    withCrossTabLock(item, async () => {
      await setItem(item, JSON.stringify(change(await readPrekeys(item))));
    }),
  );
}

/** Adds that many to the pool; resolves with the public halves of the new ones. */
export async function getOrCreateOneTimePrekeys(count: number): Promise<{ publicKey: string }[]> {
  if (count <= 0) return [];
  const pairs = await Promise.all(Array.from({ length: count }, () => newPair('X25519')));
  const added = pairs.map((pair) => ({ ...pair, consumedLocally: false }));
  await changePrekeys((pool) => [...pool, ...added]);
  return added.map(({ publicKey }) => ({ publicKey }));
}

/** Null for a prekey that was used or never was ours. */
export async function getOneTimePrekeyPrivateKey(publicKey: string): Promise<string | null> {
  const pool = await readPrekeys(itemName(ONE_TIME_PREKEYS));
  return pool.find((prekey) => prekey.publicKey === publicKey && !prekey.consumedLocally)?.privateKey ?? null;
}

export function markOneTimePrekeyConsumedLocally(publicKey: string): Promise<void> {
  return changePrekeys((pool) =>
    pool.map((prekey) => (prekey.publicKey === publicKey ? { ...prekey, consumedLocally: true } : prekey)),
  );
}

/** One for each chat; keys as base64. */
export interface DirectSessionState {
  conversationId: string;
  peerUserId: string;
  peerDeviceId: string;
  rootKey: string;
  sendChainKey: string;
  sendChainIndex: number;
  /** Gives the key of the message `receiveChainIndex`, the next one expected. */
  receiveChainKey: string;
  receiveChainIndex: number;
  /** ISO-8601 */
  createdAt: string;
  /** Tells one session from the next. */
  originEphemeralPublicKey: string;
  /** By origin: how far the last sessions before this one had come. What they have read never opens again. */
  earlierSessions?: Record<string, number>;
  pendingInitHeader: {
    senderIdentityPublicKey?: string;
    senderEphemeralPublicKey?: string;
    usedOneTimePrekeyPublicKey?: string | null;
  } | null;
}

export function saveSessionState(state: DirectSessionState): Promise<void> {
  return setItem(itemName(`session_${state.conversationId}`), JSON.stringify(state));
}

export async function loadSessionState(conversationId: string): Promise<DirectSessionState | null> {
  return parseJson(await getItem(itemName(`session_${conversationId}`))) as DirectSessionState | null;
}

/** Texts that their owners read and write as they are, one for each id and version. */
function versionedItem(prefix: string) {
  const nameOf = (id: string, version: number) => itemName(`${prefix}_${id}_v${version}`);
  return {
    get: (id: string, version: number) => getItem(nameOf(id, version)),
    set: (id: string, version: number, text: string) => setItem(nameOf(id, version), text),
  };
}

export const { get: getConversationKeyMaterial, set: setConversationKeyMaterial } = versionedItem('msgkey');
export const { get: getGroupMetadataKeyMaterial, set: setGroupMetadataKeyMaterial } =
  versionedItem('metakey');
export const { get: getSpaceNameKeyMaterial, set: setSpaceNameKeyMaterial } = versionedItem('spacekey');
export const { get: getContactAliasKeyMaterial, set: setContactAliasKeyMaterial } =
  versionedItem('contactaliaskey');
export const { get: getContactNoteKeyMaterial, set: setContactNoteKeyMaterial } =
  versionedItem('contactnotekey');
export const { get: getContactPhotoKeyMaterial, set: setContactPhotoKeyMaterial } =
  versionedItem('contactphotokey');
export const { get: getE2eChatKey, set: setE2eChatKey } = versionedItem('e2eck');

/** Once a chat has had a key, nothing may go into it unsealed any more. */
export async function hasHadChatKey(conversationId: string): Promise<boolean> {
  return (await getItem(itemName(`e2ehad_${conversationId}`))) !== null;
}

export function noteChatKey(conversationId: string): Promise<void> {
  return setItem(itemName(`e2ehad_${conversationId}`), '1');
}
