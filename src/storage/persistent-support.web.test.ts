import { resolveObjectURL } from 'node:buffer';
import { afterEach, expect, test, vi } from 'vitest';

const syncHandle = { getSize: () => 0, write: () => 1, flush() {}, async close() {} };
const refuse = (name: string) => async () => {
  throw new DOMException('refused', name);
};

/** Returns a `Worker` class for a browser whose files have this method; undefined if they lack it. */
function createWorkerClass(createSyncAccessHandle: unknown) {
  const folder = { getFileHandle: async () => ({ createSyncAccessHandle }), async removeEntry() {} };
  const navigator = { storage: { getDirectory: async () => folder } };
  return class {
    onmessage: ((event: { data: unknown }) => void) | null = null;
    private readonly script: Promise<string>;
    constructor(url: string) {
      this.script = resolveObjectURL(url)?.text() ?? Promise.reject(new Error('no script'));
    }
    async postMessage() {
      const respond = (data: unknown) => this.onmessage?.({ data });
      const loadScript = new Function(
        'navigator',
        'postMessage',
        `let onmessage; ${await this.script}; return onmessage;`,
      );
      const handleMessage = loadScript(navigator, respond);
      handleMessage();
    }
    terminate() {}
  };
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

test.each([
  ['synchronous file access is sufficient', async () => syncHandle, true, '1'],
  [
    'asynchronous file access is not sufficient',
    async () => ({ ...syncHandle, getSize: async () => 0 }),
    false,
    '0',
  ],
  ['a browser without such files is not supported', undefined, false, '0'],
  ['a browser that forbids such files is not supported', refuse('SecurityError'), false, '0'],
  [
    'a file that another tab has open does not rule out support',
    refuse('NoModificationAllowedError'),
    true,
    undefined,
  ],
])('%s', async (_, createSyncAccessHandle, isSupported, cached) => {
  const storedItems = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (name: string) => storedItems.get(name) ?? null,
    setItem: (name: string, text: string) => storedItems.set(name, text),
  });
  vi.stubGlobal('Worker', createWorkerClass(createSyncAccessHandle));
  const { isPersistentSqliteSupported } = await import('./persistent-support.web');
  expect(await isPersistentSqliteSupported()).toBe(isSupported);
  expect(storedItems.get('brantlow:sqlite-persistent-support')).toBe(cached);
});

test('a browser that has opened a database before is not tested again', async () => {
  vi.stubGlobal('localStorage', { getItem: () => 'brantlow-anna.db' });
  vi.stubGlobal('Worker', createWorkerClass(undefined));
  const { isPersistentSqliteSupported } = await import('./persistent-support.web');
  expect(await isPersistentSqliteSupported()).toBe(true);
});
