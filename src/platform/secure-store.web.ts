import { createCrossTabChannel } from './cross-tab-channel';
import { deleteRecord, readRecord, writeRecord, writeRecordIfAbsent } from './indexed-db';
import { STARTUP_SETTING_KEYS } from './startup-settings';

type EncryptedItem = { nonce: Uint8Array<ArrayBuffer>; box: ArrayBuffer };

const PREFERENCE_PREFIX = 'kestrup:';
const FALLBACK_PREFIX = 'sealed:';
const changes = createCrossTabChannel<string>('secure-store');

/**
 * The key stays in the browser and cannot be exported: copied files alone cannot be decrypted. It is not kept in
 * memory: once the browser has deleted all data, an open page would encrypt new items with a key that is gone.
 */
async function getEncryptionKey(): Promise<CryptoKey> {
  const stored = await readRecord<CryptoKey>('keys', 'sealing');
  if (stored) return stored;
  deleteAllFallbacks(); // the previous key, which could decrypt them, is gone
  const newKey = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  return writeRecordIfAbsent('keys', 'sealing', newKey); // two tabs may start at the same time
}

/**
 * The access token stays decrypted in memory. Every request needs it, and reading it takes several turns of
 * the event loop, each of which waits for a frame after a key press.
 */
const CACHED_ITEM = 'access_token';
let cachedValue: Promise<string | null> | null = null;

const clearCache = (name: string) => {
  if (name === CACHED_ITEM) cachedValue = null;
};
onSecureItemChange(clearCache);

export async function getItem(name: string): Promise<string | null> {
  if (STARTUP_SETTING_KEYS.has(name)) return getItemSync(name);
  if (name !== CACHED_ITEM) return decryptItem(name);
  const decrypting = cachedValue ?? decryptItem(name);
  cachedValue = decrypting;
  decrypting.catch(() => clearCache(name));
  return decrypting;
}

/**
 * Fallback entries in `localStorage`, which still accepts some data when the browser has no space for
 * records: without new tokens, the server would reject everything. An entry is valid only as long as the
 * record it was meant to replace still exists.
 */
type FallbackItem = EncryptedItem & { replacedRecordId: string };

const FALLBACK_MAX_BYTES = 64 * 1024;
/** Unique for every record. */
const getRecordId = (record: EncryptedItem | undefined) => String(record?.nonce ?? '');

function readFallback(name: string): FallbackItem | null {
  const text = getItemSync(FALLBACK_PREFIX + name);
  if (!text) return null;
  const [replacedRecordId, nonce, box] = JSON.parse(text);
  return { replacedRecordId, nonce: Uint8Array.from(nonce), box: Uint8Array.from(box).buffer };
}

async function writeFallback(name: string, { nonce, box }: EncryptedItem) {
  const replacedRecordId = getRecordId(await readRecord<EncryptedItem>('secrets', name));
  const text = JSON.stringify([replacedRecordId, [...nonce], [...new Uint8Array(box)]]);
  localStorage.setItem(PREFERENCE_PREFIX + FALLBACK_PREFIX + name, text);
}

function deleteFallback(name: string) {
  if (getItemSync(FALLBACK_PREFIX + name))
    localStorage.removeItem(PREFERENCE_PREFIX + FALLBACK_PREFIX + name);
}

function deleteAllFallbacks() {
  const prefix = PREFERENCE_PREFIX + FALLBACK_PREFIX;
  try {
    for (const name of Object.keys(localStorage)) if (name.startsWith(prefix)) localStorage.removeItem(name);
  } catch {
    // Storage is blocked for this page, so there are none.
  }
}

async function decryptItem(name: string): Promise<string | null> {
  // Read before the record: if that is written in between, it is the newer one.
  const fallback = readFallback(name);
  const [record, encryptionKey] = await Promise.all([
    readRecord<EncryptedItem>('secrets', name),
    readRecord<CryptoKey>('keys', 'sealing'),
  ]);
  const encrypted = fallback?.replacedRecordId === getRecordId(record) ? fallback : record;
  // To free space, browsers delete all records of a site. Without the key, the fallback cannot be decrypted.
  if (!encrypted || !encryptionKey) return null;
  const additionalData = new TextEncoder().encode(name);
  const plain = await crypto.subtle.decrypt(
    { name: 'AES-GCM', iv: encrypted.nonce, additionalData },
    encryptionKey,
    encrypted.box,
  );
  return new TextDecoder().decode(plain);
}

export async function setItem(name: string, value: string): Promise<void> {
  if (STARTUP_SETTING_KEYS.has(name)) return localStorage.setItem(PREFERENCE_PREFIX + name, value);
  const nonce = crypto.getRandomValues(new Uint8Array(12));
  const additionalData = new TextEncoder().encode(name);
  const box = await crypto.subtle.encrypt(
    { name: 'AES-GCM', iv: nonce, additionalData },
    await getEncryptionKey(),
    new TextEncoder().encode(value),
  );
  try {
    await writeRecord('secrets', name, { nonce, box } satisfies EncryptedItem);
    deleteFallback(name);
  } catch (error) {
    if ((error as Error).name !== 'QuotaExceededError' || box.byteLength > FALLBACK_MAX_BYTES) throw error;
    await writeFallback(name, { nonce, box });
  }
  clearCache(name);
  changes.send(name);
}

export async function deleteItem(name: string): Promise<void> {
  if (STARTUP_SETTING_KEYS.has(name)) return localStorage.removeItem(PREFERENCE_PREFIX + name);
  await deleteRecord('secrets', name);
  deleteFallback(name); // only after the record, or an older record would be valid for a moment
  clearCache(name);
  changes.send(name);
}

/** Only for the preferences of the first frame (startup-settings.ts). */
export function getItemSync(name: string): string | null {
  try {
    return localStorage.getItem(PREFERENCE_PREFIX + name);
  } catch {
    return null; // storage is blocked for this page: the defaults apply
  }
}

/** Reports which entry another tab has changed. */
export function onSecureItemChange(listener: (name: string) => void): () => void {
  // For preferences and fallback entries, which are in `localStorage`: a message could arrive before they can
  // be read here.
  const handleStorage = ({ key }: StorageEvent) =>
    key?.startsWith(PREFERENCE_PREFIX) &&
    listener(key.slice(PREFERENCE_PREFIX.length).replace(FALLBACK_PREFIX, ''));
  const stop = changes.listen(listener);
  window.addEventListener('storage', handleStorage);
  return () => {
    stop();
    window.removeEventListener('storage', handleStorage);
  };
}
