import { createCrossTabChannel } from './cross-tab-channel';
import { deleteRecord, readRecord, writeRecord, writeRecordIfAbsent } from './indexed-db';
import { STARTUP_SETTING_KEYS } from './startup-settings';

type Sealed = { nonce: Uint8Array<ArrayBuffer>; box: ArrayBuffer };

const PREFERENCE_PREFIX = 'kestrup:';
const SPARE_PREFIX = 'sealed:';
const changes = createCrossTabChannel<string>('secure-store');

let sealingKey: Promise<CryptoKey> | null = null;

/** The key stays in the browser and cannot be exported: copied files alone cannot be decrypted. */
function getSealingKey(): Promise<CryptoKey> {
  sealingKey ??= (async () => {
    const stored = await readRecord<CryptoKey>('keys', 'sealing');
    if (stored) return stored;
    deleteSpares(); // the previous key, which could decrypt them, is gone
    const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ]);
    return writeRecordIfAbsent('keys', 'sealing', fresh); // two tabs may start at the same time
  })().catch((error) => {
    sealingKey = null;
    throw error;
  });
  return sealingKey;
}

/**
 * The access token stays decrypted in memory. Every request needs it, and reading it takes several turns of
 * the event loop, each of which waits for a frame after a key press.
 */
const KEPT_OPEN = 'access_token';
let keptOpen: Promise<string | null> | null = null;

const close = (name: string) => {
  if (name === KEPT_OPEN) keptOpen = null;
};
onSecureItemChange(close);

export async function getItem(name: string): Promise<string | null> {
  if (STARTUP_SETTING_KEYS.has(name)) return getItemSync(name);
  if (name !== KEPT_OPEN) return openItem(name);
  const opening = keptOpen ?? openItem(name);
  keptOpen = opening;
  opening.catch(() => close(name));
  return opening;
}

/**
 * Fallback entries in `localStorage`, which still accepts some data when the browser has no space for
 * records: without new tokens, the server would reject everything. An entry is valid only as long as the
 * record it was meant to replace still exists.
 */
type Spare = Sealed & { replaced: string };

const SPARE_MAX_BYTES = 64 * 1024;
/** Unique for every record. */
const markOf = (record: Sealed | undefined) => String(record?.nonce ?? '');

function readSpare(name: string): Spare | null {
  const text = getItemSync(SPARE_PREFIX + name);
  if (!text) return null;
  const [replaced, nonce, box] = JSON.parse(text);
  return { replaced, nonce: Uint8Array.from(nonce), box: Uint8Array.from(box).buffer };
}

async function writeSpare(name: string, { nonce, box }: Sealed) {
  const replaced = markOf(await readRecord<Sealed>('secrets', name));
  const text = JSON.stringify([replaced, [...nonce], [...new Uint8Array(box)]]);
  localStorage.setItem(PREFERENCE_PREFIX + SPARE_PREFIX + name, text);
}

function deleteSpare(name: string) {
  if (getItemSync(SPARE_PREFIX + name)) localStorage.removeItem(PREFERENCE_PREFIX + SPARE_PREFIX + name);
}

function deleteSpares() {
  const start = PREFERENCE_PREFIX + SPARE_PREFIX;
  try {
    for (const name of Object.keys(localStorage)) if (name.startsWith(start)) localStorage.removeItem(name);
  } catch {
    // Storage is blocked for this page, so there are none.
  }
}

async function openItem(name: string): Promise<string | null> {
  const spare = readSpare(name); // read before the record: if that is written in between, it is the newer one
  const record = await readRecord<Sealed>('secrets', name);
  // To free space, browsers delete all records of a site, including the key.
  const isNewer = spare?.replaced === markOf(record) && (await readRecord('keys', 'sealing')) !== undefined;
  const sealed = isNewer ? spare : record;
  if (!sealed) return null;
  const additionalData = new TextEncoder().encode(name);
  const plain = await crypto.subtle.decrypt(
    { name: 'AES-GCM', iv: sealed.nonce, additionalData },
    await getSealingKey(),
    sealed.box,
  );
  return new TextDecoder().decode(plain);
}

export async function setItem(name: string, value: string): Promise<void> {
  if (STARTUP_SETTING_KEYS.has(name)) return localStorage.setItem(PREFERENCE_PREFIX + name, value);
  const nonce = crypto.getRandomValues(new Uint8Array(12));
  const additionalData = new TextEncoder().encode(name);
  const box = await crypto.subtle.encrypt(
    { name: 'AES-GCM', iv: nonce, additionalData },
    await getSealingKey(),
    new TextEncoder().encode(value),
  );
  try {
    await writeRecord('secrets', name, { nonce, box } satisfies Sealed);
    deleteSpare(name);
  } catch (error) {
    if ((error as Error).name !== 'QuotaExceededError' || box.byteLength > SPARE_MAX_BYTES) throw error;
    await writeSpare(name, { nonce, box });
  }
  close(name);
  changes.send(name);
}

export async function deleteItem(name: string): Promise<void> {
  if (STARTUP_SETTING_KEYS.has(name)) return localStorage.removeItem(PREFERENCE_PREFIX + name);
  await deleteRecord('secrets', name);
  deleteSpare(name); // only after the record, or an older record would be valid for a moment
  close(name);
  changes.send(name);
}

/** Only for the preferences of the first frame (first-frame-names.ts). */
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
  const hearStorage = ({ key }: StorageEvent) =>
    key?.startsWith(PREFERENCE_PREFIX) &&
    listener(key.slice(PREFERENCE_PREFIX.length).replace(SPARE_PREFIX, ''));
  const stop = changes.listen(listener);
  window.addEventListener('storage', hearStorage);
  return () => {
    stop();
    window.removeEventListener('storage', hearStorage);
  };
}
