import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { StoreApi } from 'zustand';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/this-account';

/** They belong to the device, or to the session itself. Everything else is seen by one person only. */
const OF_THE_DEVICE = new Set([
  'useAppLockStore',
  'useAppUpdateStore',
  'useAuthStore',
  'useConnectionStore',
  'useMediaToastStore',
  'useThemeStore',
  'useWideListWidthStore',
]);

type State = Record<string, unknown>;
type Store = StoreApi<State>;

const SOURCES = path.resolve(import.meta.dirname, '..');
const MAKES_A_STORE = /import [^;]*\bcreate(AccountStore)?\b[^;]* from '(zustand|@\/core\/account-store)'/;

const isStore = (value: unknown): value is Store =>
  typeof value === 'function' && 'getState' in value && 'setState' in value;

/** Every store of the app, also those that nobody has thought of here. */
async function findStores(): Promise<[name: string, store: Store][]> {
  const files = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/\.(test|web)\.tsx?$/.test(file) && !file.startsWith('core'))
    .map((file) => path.join(SOURCES, file))
    .filter((file) => MAKES_A_STORE.test(readFileSync(file, 'utf8')));
  const modules: Record<string, unknown>[] = await Promise.all(files.map((file) => import(file)));
  return modules
    .flatMap((module) => Object.entries(module))
    .filter((entry): entry is [string, Store] => isStore(entry[1]) && !OF_THE_DEVICE.has(entry[0]));
}

const dataOf = ({ getState }: Store) =>
  Object.fromEntries(Object.entries(getState()).filter(([, value]) => typeof value !== 'function'));

/** Something in the place of each value, of its kind. */
function fill(store: Store, trace: string) {
  const traceLike = (value: unknown) => {
    if (typeof value === 'boolean') return !value;
    if (typeof value === 'number') return value + 1;
    if (Array.isArray(value)) return [trace];
    if (value instanceof Set) return new Set([trace]);
    if (value instanceof Map) return new Map([[trace, trace]]);
    return value && typeof value === 'object' ? { [trace]: trace } : trace;
  };
  store.setState(
    Object.fromEntries(Object.entries(dataOf(store)).map(([name, value]) => [name, traceLike(value)])),
  );
}

test('nothing that one person has seen is there for the next, or with the other PIN', async () => {
  const stores = await findStores();
  expect(stores.length).toBeGreaterThan(15);
  const empty = new Map(stores.map(([name, store]) => [name, dataOf(store)]));
  const look = () => new Map(stores.map(([name, store]) => [name, dataOf(store)]));

  setActiveAccountScope('anna');
  for (const [, store] of stores) fill(store, 'real');
  const real = look();
  setDecoyMode(true);
  expect(look()).toEqual(empty);

  for (const [, store] of stores) fill(store, 'made-up');
  setDecoyMode(false);
  for (const [name, data] of look()) {
    for (const [field, value] of Object.entries(data)) {
      expect([empty.get(name)?.[field], real.get(name)?.[field]], `${name} ${field}`).toContainEqual(value);
    }
  }

  for (const [, store] of stores) fill(store, 'real');
  setActiveAccountScope('boris');
  expect(look()).toEqual(empty);
  setDecoyMode(true);
  setDecoyMode(false);
  expect(look()).toEqual(empty);
});
