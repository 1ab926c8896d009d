import { perAccount } from '@/core/account-store';
import { parseJson } from '@/tools/parse-json';
import type { AccountClient } from './account-client';
import { base64ToBytes, bytesToBase64 } from './encoding';
import { getE2eChatKey, setE2eChatKey } from './key-store';

/** A key that devices share with each other, in numbered versions. */
export interface VersionedKey {
  /** Starts at 1. */
  keyVersion: number;
  /** 16 random bytes in hex. */
  kid: string;
  /** 32 bytes. */
  key: Uint8Array;
}

/** Saves reading a chat's key from the secure store again for each of its messages. */
const keyCache = perAccount(() => new Map<string, VersionedKey>());

const getCacheKey = (storeId: string, keyVersion: number) => `${storeId}_v${keyVersion}`;

/** `storeId` names the chat and the slot of the key (see `getStoreId`), or is "account". */
export async function readStoredKey(storeId: string, keyVersion: number): Promise<VersionedKey | null> {
  const cache = keyCache();
  const cacheKey = getCacheKey(storeId, keyVersion);
  const cached = cache.get(cacheKey);
  if (cached) return cached;
  const stored = parseJson(await getE2eChatKey(storeId, keyVersion)) as { kid: string; key: string } | null;
  if (typeof stored?.kid !== 'string' || typeof stored.key !== 'string') return null;
  const key = { keyVersion, kid: stored.kid, key: base64ToBytes(stored.key) };
  cache.set(cacheKey, key);
  return key;
}

/** Rejects if the key cannot be stored on the device. It can still be read until the app closes. */
export async function writeStoredKey(
  account: AccountClient,
  storeId: string,
  key: VersionedKey,
): Promise<void> {
  account.throwIfChanged();
  const cache = keyCache();
  const text = JSON.stringify({ kid: key.kid, key: bytesToBase64(key.key) });
  await setE2eChatKey(storeId, key.keyVersion, text).finally(() =>
    cache.set(getCacheKey(storeId, key.keyVersion), key),
  );
}
