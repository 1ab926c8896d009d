import { perAccount } from '@/core/account-store';
import { parseJson } from '@/tools/parse-json';
import type { AccountWork } from './account-work';
import { base64ToBytes, bytesToBase64 } from './encoding';
import { getE2eChatKey, setE2eChatKey } from './key-store';

/** A key that travels between devices, in numbered versions. */
export interface VersionedKey {
  /** From 1. */
  keyVersion: number;
  /** 16 random bytes as hex digits. */
  kid: string;
  /** 32 bytes. */
  key: Uint8Array;
}

/** A chat's messages are opened one by one: the secure store is asked once for each key. */
const knownKeys = perAccount(() => new Map<string, VersionedKey>());

const nameOf = (storeId: string, keyVersion: number) => `${storeId}_v${keyVersion}`;

export async function readStoredKey(storeId: string, keyVersion: number): Promise<VersionedKey | null> {
  const known = knownKeys();
  const name = nameOf(storeId, keyVersion);
  const held = known.get(name);
  if (held) return held;
  const stored = parseJson(await getE2eChatKey(storeId, keyVersion)) as { kid: string; key: string } | null;
  if (typeof stored?.kid !== 'string' || typeof stored.key !== 'string') return null;
  const key = { keyVersion, kid: stored.kid, key: base64ToBytes(stored.key) };
  known.set(name, key);
  return key;
}

/** Rejects when the key finds no room on the device; until the app ends it can be read all the same. */
export async function writeStoredKey(
  account: AccountWork,
  storeId: string,
  key: VersionedKey,
): Promise<void> {
  account.check();
  const known = knownKeys();
  const text = JSON.stringify({ kid: key.kid, key: bytesToBase64(key.key) });
  await setE2eChatKey(storeId, key.keyVersion, text).finally(() =>
    known.set(nameOf(storeId, key.keyVersion), key),
  );
}
