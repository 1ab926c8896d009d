import { onEnterBackForwardCache } from './back-forward-cache';

/** One IndexedDB database for everything the app stores outside SQL, with one object store per kind. */
const STORES = ['secrets', 'keys', 'files', 'database-images', 'stored-files'] as const;
type StoreName = (typeof STORES)[number];

let currentConnection: Promise<IDBDatabase> | null = null;

const openTransactions = new Set<IDBTransaction>();
onEnterBackForwardCache(() => {
  for (const transaction of openTransactions) {
    try {
      transaction.abort();
    } catch {
      // It is committed and finishes without the page.
    }
  }
});

function openConnection(): Promise<IDBDatabase> {
  currentConnection ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('kestrup', 2);
    request.onupgradeneeded = () => {
      const { objectStoreNames } = request.result;
      for (const name of STORES) {
        if (!objectStoreNames.contains(name)) request.result.createObjectStore(name);
      }
    };
    request.onsuccess = () => {
      const db = request.result;
      // Browsers close the connection of a page that was in the background for a long time.
      db.onclose = () => {
        currentConnection = null;
      };
      // A later version of the app in another tab must be able to change the object stores.
      db.onversionchange = () => {
        db.close();
        currentConnection = null;
      };
      resolve(db);
    };
    request.onerror = () => reject(request.error);
  }).catch((error) => {
    currentConnection = null;
    throw error;
  });
  return currentConnection;
}

/** `run` returns a function that reads the result once the transaction has completed. */
async function transact<T>(
  store: StoreName,
  mode: IDBTransactionMode,
  run: (records: IDBObjectStore) => () => T,
  isSecondTry = false,
): Promise<T> {
  const connection = openConnection();
  const db = await connection;
  let transaction: IDBTransaction;
  try {
    transaction = db.transaction(store, mode);
  } catch (error) {
    if (isSecondTry || (error as DOMException).name !== 'InvalidStateError') throw error;
    // The browser has closed the connection without an event. Another call may already have opened a new one.
    if (currentConnection === connection) currentConnection = null;
    return transact(store, mode, run, /* isSecondTry */ true);
  }
  openTransactions.add(transaction);
  return new Promise<T>((resolve, reject) => {
    const read = run(transaction.objectStore(store));
    const fail = ({ target }: Event) => reject((target as IDBTransaction | IDBRequest).error);
    transaction.oncomplete = () => resolve(read());
    transaction.onerror = fail;
    transaction.onabort = fail;
  }).finally(() => openTransactions.delete(transaction));
}

const readResult =
  <T>(request: IDBRequest<T>) =>
  () =>
    request.result;

const isWorker = typeof document === 'undefined';

const change = (store: StoreName, edit: (records: IDBObjectStore) => void): Promise<void> =>
  transact(store, 'readwrite', (records) => {
    const write = () => {
      edit(records);
      // Commit explicitly, because a page that is being closed cannot do it later. Reads must not do this: a
      // large record, which browsers deliver as a file, would never arrive.
      records.transaction.commit?.();
    };
    // If a worker ends after committing a transaction that has not started yet, WebKit never finishes it, and
    // the records stay locked until the browser is closed. The first response shows that the transaction has
    // started.
    if (isWorker) records.count().onsuccess = write;
    else write();
    return () => {};
  });

export const readRecord = <T>(store: StoreName, name: string): Promise<T | undefined> =>
  transact(store, 'readonly', (records) => readResult<T | undefined>(records.get(name)));

export const writeRecord = (store: StoreName, name: string, value: unknown): Promise<void> =>
  change(store, (records) => records.put(value, name));

export const deleteRecord = (store: StoreName, name: string): Promise<void> =>
  change(store, (records) => records.delete(name));

/** Returns all records of a kind with their names. */
export const readRecords = <T>(store: StoreName): Promise<[string, T][]> =>
  transact(store, 'readonly', (records) => {
    const names = records.getAllKeys();
    const values = records.getAll();
    return () => names.result.map((name, index) => [String(name), values.result[index]]);
  });

export const listRecordNames = (store: StoreName): Promise<IDBValidKey[]> =>
  transact(store, 'readonly', (records) => readResult(records.getAllKeys()));

/** Writes a value only if there is none yet, and returns the stored one. */
export const writeRecordIfAbsent = <T>(store: StoreName, name: string, value: T): Promise<T> =>
  transact(store, 'readwrite', (records) => {
    const request = records.get(name);
    let stored = value;
    request.onsuccess = () => {
      if (request.result === undefined) records.put(value, name);
      else stored = request.result;
    };
    return () => stored;
  });
