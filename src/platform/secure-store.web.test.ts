import { expect, test, vi } from 'vitest';

const browser = vi.hoisted(() => ({ isFull: false, records: new Map<string, unknown>() }));
vi.mock('./browser-records', () => ({
  readRecord: async (_store: string, name: string) => browser.records.get(name),
  deleteRecord: async (_store: string, name: string) => browser.records.delete(name),
  keepFirstRecord: async (_store: string, name: string, value: unknown) =>
    browser.records.set(name, value).get(name),
  async writeRecord(_store: string, name: string, value: unknown) {
    if (browser.isFull) throw new DOMException('no room', 'QuotaExceededError');
    browser.records.set(name, value);
  },
}));

test('a full browser keeps a new token, sealed, until there is room again', async () => {
  const texts: Record<string, string> = {};
  const storage = {
    getItem: (name: string) => texts[name] ?? null,
    setItem: (name: string, text: string) => Object.assign(texts, { [name]: text }),
    removeItem: (name: string) => delete texts[name],
  };
  vi.stubGlobal('localStorage', new Proxy(texts, { get: (_, name: keyof typeof storage) => storage[name] }));
  const open = () => import('./secure-store.web');
  const { deleteItem, getItem, setItem } = await open();
  await setItem('refresh_token', 'first');
  browser.isFull = true;
  await setItem('refresh_token', 'second');
  expect(await getItem('refresh_token')).toBe('second');
  expect(Object.values(texts).join()).not.toContain('second');

  browser.isFull = false;
  await setItem('refresh_token', 'third');
  expect([await getItem('refresh_token'), Object.keys(texts)]).toEqual(['third', []]);

  browser.isFull = true;
  await setItem('refresh_token', 'fourth');
  await deleteItem('refresh_token');
  expect(await getItem('refresh_token')).toBeNull();

  await setItem('refresh_token', 'fifth');
  browser.records.clear(); // as browsers do to make room
  browser.isFull = false;
  vi.resetModules();
  const next = await open();
  expect(await next.getItem('refresh_token')).toBeNull();
  await next.setItem('access_token', 'sixth');
  expect([await next.getItem('refresh_token'), Object.keys(texts)]).toEqual([null, []]);
});
