import { afterEach, expect, test, vi } from 'vitest';

const records = new Map<string, unknown>();

let enterBackForwardCache = () => {};
vi.mock('./back-forward-cache', () => ({
  onEnterBackForwardCache(releaseLocks: () => void) {
    enterBackForwardCache = releaseLocks;
  },
}));

/** The part of a connection that the module uses, with the behaviour of browsers. */
class Connection {
  isClosed = false;
  onclose: (() => void) | null = null;
  transaction() {
    if (this.isClosed) throw new DOMException('The database connection is closing.', 'InvalidStateError');
    let hasStarted = false;
    const transaction = {
      error: null as Error | null,
      oncomplete() {},
      onabort(_event: object) {},
      commit() {
        if (!hasStarted) throw new Error('a worker that stops now blocks these records forever');
      },
      abort() {
        clearTimeout(completion);
        transaction.error = new Error('aborted');
        transaction.onabort({ target: transaction });
      },
      objectStore: () => ({
        transaction,
        get: (name: string) => ({ result: records.get(name) }),
        put: (value: unknown, name: string) => ({ result: records.set(name, value) && name }),
        count() {
          const request = { onsuccess() {} };
          clearTimeout(completion); // it completes after its last response
          completion = setTimeout(() => {
            hasStarted = true;
            request.onsuccess();
            transaction.oncomplete();
          });
          return request;
        },
      }),
    };
    let completion = setTimeout(() => transaction.oncomplete());
    return transaction;
  }
}

const connections: Connection[] = [];
vi.stubGlobal('indexedDB', {
  open() {
    const request = { result: new Connection(), onsuccess() {} };
    connections.push(request.result);
    setTimeout(() => request.onsuccess());
    return request;
  },
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.resetModules();
  connections.length = 0;
});

test.each([
  ['without an event', () => {}],
  ['and reported it', (connection: Connection) => connection.onclose?.()],
])('secrets can be read and written after the browser has closed the connection %s', async (_, report) => {
  const { readRecord, writeRecord } = await import('./indexed-db');
  await writeRecord('secrets', 'token', 'first');
  connections[0]!.isClosed = true;
  report(connections[0]!);
  expect(await Promise.all([readRecord('secrets', 'token'), readRecord('secrets', 'token')])).toEqual([
    'first',
    'first',
  ]);
  await writeRecord('secrets', 'token', 'second');
  expect(await readRecord('secrets', 'token')).toBe('second');
  expect(connections).toHaveLength(2);
});

test('a read fails if a new connection is unusable, too, instead of retrying forever', async () => {
  const { readRecord } = await import('./indexed-db');
  vi.spyOn(Connection.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('closing', 'InvalidStateError');
  });
  await expect(readRecord('secrets', 'token')).rejects.toThrow('closing');
  expect(connections).toHaveLength(2);
});

test('a suspended page does not block others with an unfinished read', async () => {
  const { readRecord } = await import('./indexed-db');
  await readRecord('secrets', 'token');
  const reading = readRecord('secrets', 'token');
  for (let step = 0; step < 2; step++) await Promise.resolve(); // until its transaction has started
  enterBackForwardCache();
  await expect(reading).rejects.toThrow('aborted');
});
