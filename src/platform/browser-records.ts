/** One IndexedDB database for everything the app keeps outside SQL, one object store a kind. */
const STORES = ['secrets', 'keys', 'files', 'database-images', 'stored-files'] as const;
type StoreName = (typeof STORES)[number];

let opened: Promise<IDBDatabase> | null = null;

function openRecords(): Promise<IDBDatabase> {
  opened ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('kestrup', 2);
    request.onupgradeneeded = () => {
      const { objectStoreNames } = request.result;
      for (const name of STORES) {
        if (!objectStoreNames.contains(name)) request.result.createObjectStore(name);
      }
    };
    request.onsuccess = () => {
      // A later version of the app, in another tab, must be able to change the stores.
      request.result.onversionchange = () => {
        request.result.close();
        opened = null;
      };
      resolve(request.result);
    };
    request.onerror = () => reject(request.error);
  }).catch((error) => {
    opened = null;
    throw error;
  });
  return opened;
}

async function request<T>(
  store: StoreName,
  mode: IDBTransactionMode,
  ask: (records: IDBObjectStore) => IDBRequest<T>,
): Promise<T> {
  const db = await openRecords();
  return new Promise((resolve, reject) => {
    const transaction = db.transaction(store, mode);
    const asked = ask(transaction.objectStore(store));
    // A page that is just being left does not live to end it later. The answer to a reading of a large record, which
    // browsers bring as a file, would never come.
    if (mode === 'readwrite') transaction.commit?.();
    transaction.oncomplete = () => resolve(asked.result);
    transaction.onerror = () => reject(transaction.error ?? asked.error);
    transaction.onabort = () => reject(transaction.error ?? asked.error);
  });
}

export function readRecord<T>(store: StoreName, name: string): Promise<T | undefined> {
  return request<T>(store, 'readonly', (records) => records.get(name));
}

export async function writeRecord(store: StoreName, name: string, value: unknown): Promise<void> {
  await request(store, 'readwrite', (records) => records.put(value, name));
}

export async function deleteRecord(store: StoreName, name: string): Promise<void> {
  await request(store, 'readwrite', (records) => records.delete(name));
}

/** All of a kind, by name. */
export async function readRecords<T>(store: StoreName): Promise<[string, T][]> {
  const db = await openRecords();
  return new Promise((resolve, reject) => {
    const transaction = db.transaction(store, 'readonly');
    const records = transaction.objectStore(store);
    const names = records.getAllKeys();
    const values = records.getAll();
    transaction.oncomplete = () =>
      resolve(names.result.map((name, index) => [String(name), values.result[index]]));
    transaction.onerror = () => reject(transaction.error);
  });
}

export function recordNames(store: StoreName): Promise<IDBValidKey[]> {
  return request(store, 'readonly', (records) => records.getAllKeys());
}

/** Writes a value only where none stands yet and answers the one that stands afterwards. */
export async function keepFirstRecord<T>(store: StoreName, name: string, value: T): Promise<T> {
  const db = await openRecords();
  return new Promise((resolve, reject) => {
    const transaction = db.transaction(store, 'readwrite');
    const records = transaction.objectStore(store);
    const asked = records.get(name);
    let kept = value;
    asked.onsuccess = () => {
      if (asked.result === undefined) records.put(value, name);
      else kept = asked.result;
    };
    transaction.oncomplete = () => resolve(kept);
    transaction.onerror = () => reject(transaction.error);
  });
}
