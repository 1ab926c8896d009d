import { resolveObjectURL } from 'node:buffer';
import { afterEach, expect, test, vi } from 'vitest';

const syncHandle = { getSize: () => 0, write: () => 1, flush() {}, async close() {} };
const refuse = (name: string) => async () => {
  throw new DOMException('refused', name);
};

/** Returns the worker class of a browser whose files open like this. */
function browserWith(createSyncAccessHandle: unknown) {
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
      new Function('navigator', 'postMessage', `let onmessage; ${await this.script}; return onmessage;`)(
        navigator,
        respond,
      )();
    }
    terminate() {}
  };
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

test.each([
  ['support synchronous access', async () => syncHandle, true, '1'],
  ['support asynchronous access only', async () => ({ ...syncHandle, getSize: async () => 0 }), false, '0'],
  ['do not exist', undefined, false, '0'],
  ['are forbidden', refuse('SecurityError'), false, '0'],
  ['are held by another tab', refuse('NoModificationAllowedError'), true, undefined],
])('files that %s', async (_, open, isSupported, cached) => {
  const storedItems = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (name: string) => storedItems.get(name) ?? null,
    setItem: (name: string, text: string) => storedItems.set(name, text),
  });
  vi.stubGlobal('Worker', browserWith(open));
  const { isPersistentSqliteSupported } = await import('./persistent-support.web');
  expect(await isPersistentSqliteSupported()).toBe(isSupported);
  expect(storedItems.get('brantlow:sqlite-persistent-support')).toBe(cached);
});

test('a browser that has opened a database before is not tested again', async () => {
  vi.stubGlobal('localStorage', { getItem: () => 'brantlow-anna.db' });
  vi.stubGlobal('Worker', browserWith(undefined));
  const { isPersistentSqliteSupported } = await import('./persistent-support.web');
  expect(await isPersistentSqliteSupported()).toBe(true);
});
