import { beforeEach, expect, test, vi } from 'vitest';

const browser = vi.hoisted(() => ({ isFull: false, records: new Map<string, unknown>() }));
vi.mock('./indexed-db', () => ({
  readRecord: async (_store: string, name: string) => browser.records.get(name),
  deleteRecord: async (_store: string, name: string) => browser.records.delete(name),
  writeRecordIfAbsent: async (_store: string, name: string, value: unknown) =>
    browser.records.set(name, value).get(name),
  async writeRecord(_store: string, name: string, value: unknown) {
    if (browser.isFull) throw new DOMException('no room', 'QuotaExceededError');
    browser.records.set(name, value);
  },
}));

let localEntries: Record<string, string>;

/** Every tab has its own instance of the module. */
async function openTab() {
  vi.resetModules();
  vi.stubGlobal('window', new EventTarget());
  return { ...(await import('./secure-store.web')), window };
}

beforeEach(() => {
  localEntries = {};
  browser.isFull = false;
  browser.records.clear();
  const storage = {
    getItem: (name: string) => localEntries[name] ?? null,
    setItem: (name: string, text: string) => Object.assign(localEntries, { [name]: text }),
    removeItem: (name: string) => delete localEntries[name],
  };
  vi.stubGlobal(
    'localStorage',
    new Proxy(localEntries, { get: (_, name: keyof typeof storage) => storage[name] }),
  );
});

test('a full browser stores a new token, encrypted, until there is space again', async () => {
  const { deleteItem, getItem, setItem } = await openTab();
  await setItem('refresh_token', 'first');
  // Setting the clock back must not make the first token the newer one.
  vi.setSystemTime(Date.now() - 3_600_000);
  browser.isFull = true;
  await setItem('refresh_token', 'second');
  expect(await getItem('refresh_token')).toBe('second');
  expect(Object.values(localEntries).join()).not.toContain('second');

  browser.isFull = false;
  await setItem('refresh_token', 'third');
  expect([await getItem('refresh_token'), Object.keys(localEntries)]).toEqual(['third', []]);

  browser.isFull = true;
  await setItem('refresh_token', 'fourth');
  await deleteItem('refresh_token');
  expect(await getItem('refresh_token')).toBeNull();

  await setItem('refresh_token', 'fifth');
  browser.records.clear(); // as browsers do to free space
  browser.isFull = false;
  const nextTab = await openTab();
  expect(await nextTab.getItem('refresh_token')).toBeNull();
  await setItem('access_token', 'sixth'); // the first tab is still open
  expect(await nextTab.getItem('access_token')).toBe('sixth');
  expect([await nextTab.getItem('refresh_token'), Object.keys(localEntries)]).toEqual([null, []]);
});

test('a tab is notified of a token that another tab has stored in a full browser', async () => {
  const [tab, otherTab] = [await openTab(), await openTab()];
  await tab.setItem('access_token', 'first');
  expect(await tab.getItem('access_token')).toBe('first');
  const listener = vi.fn();
  vi.stubGlobal('window', tab.window);
  tab.onSecureItemChange(listener);
  browser.isFull = true;
  await otherTab.setItem('access_token', 'second');
  const [key] = Object.keys(localEntries);
  tab.window.dispatchEvent(Object.assign(new Event('storage'), { key }));
  expect(listener).toHaveBeenCalledWith('access_token');
  expect(await tab.getItem('access_token')).toBe('second');
});
