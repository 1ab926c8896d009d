import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { StoreApi } from 'zustand';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';

/** Device-level stores, and the session itself. Anything a user sees belongs in a `createAccountStore`. */
const DEVICE_STORES = [
  'sessionState',
  'useAppLockStore',
  'useAppUpdateStore',
  'useBotThreadsLayoutStore',
  'useConnectionStore',
  'useEmojiPanelTabStore',
  'useFrozenLayout',
  'usePresenceGapStore',
  'useStickerSuggestionsOpen',
  'useThemeStore',
  'useUnsavedWorkStore',
  'useWideListWidthStore',
  'useWindows',
];

/** Playback preferences also stay with the device. */
const PLAYBACK_PREFERENCES = ['rate', 'loopMode', 'shuffle'];

type Store = StoreApi<Record<string, unknown>>;

const isStore = (value: unknown): value is Store =>
  typeof value === 'function' && 'getState' in value && 'setState' in value;

const folder = path.resolve(import.meta.dirname, '..');
const modules = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.tsx?$/.test(file) && !/\.(test|web)\.tsx?$/.test(file) && !file.startsWith('core'))
  .map((file) => ({ file: path.join(folder, file), text: readFileSync(path.join(folder, file), 'utf8') }));
const modulesImporting = (name: string, from: string) =>
  modules.filter(({ text }) => new RegExp(`import [^;]*\\b${name}\\b[^;]* from '${from}'`).test(text));

test('only device-level stores outlive their account', () => {
  const names = modulesImporting('create', 'zustand').flatMap(({ text }) =>
    [...text.matchAll(/(\w+) = create\b/g)].map(([, name]) => name),
  );
  expect(names.sort()).toEqual(DEVICE_STORES);
});

const getData = ({ getState }: Store) =>
  Object.fromEntries(
    Object.entries(getState()).filter(
      ([name, value]) => typeof value !== 'function' && !PLAYBACK_PREFERENCES.includes(name),
    ),
  );

/** Replaces each value with `marker`, keeping its type. */
function fill(store: Store, marker: string) {
  const toMarker = (value: unknown) => {
    if (typeof value === 'boolean') return !value;
    if (typeof value === 'number') return value + 1;
    if (Array.isArray(value)) return [marker];
    if (value instanceof Set) return new Set([marker]);
    if (value instanceof Map) return new Map([[marker, marker]]);
    return value && typeof value === 'object' ? { [marker]: marker } : marker;
  };
  store.setState(
    Object.fromEntries(Object.entries(getData(store)).map(([name, value]) => [name, toMarker(value)])),
  );
}

test('nothing one user has seen is visible to the next user, or behind the other PIN', async () => {
  const files = modulesImporting('createAccountStore', '@/core/account-store').map(({ file }) => file);
  const exported = (await Promise.all(files.map((file) => import(file)))).flatMap(Object.entries<unknown>);
  const stores = exported.filter(
    (entry): entry is [string, Store] => isStore(entry[1]) && !DEVICE_STORES.includes(entry[0]),
  );
  const fillAll = (marker: string) => {
    for (const [, store] of stores) fill(store, marker);
  };
  const readStores = () => new Map(stores.map(([name, store]) => [name, getData(store)]));
  const empty = readStores();
  expect(empty.size).toBeGreaterThan(15);

  setActiveAccountScope('anna');
  fillAll('real');
  const real = readStores();
  setDecoyMode(true);
  expect(readStores()).toEqual(empty);

  fillAll('decoy');
  setDecoyMode(false);
  // A store may restore its real data or start empty, but never shows the decoy data.
  for (const [name, data] of readStores()) {
    for (const [field, value] of Object.entries(data)) {
      expect([empty.get(name)?.[field], real.get(name)?.[field]], `${name} ${field}`).toContainEqual(value);
    }
  }

  fillAll('real');
  setActiveAccountScope('boris');
  expect(readStores()).toEqual(empty);
  setDecoyMode(true);
  setDecoyMode(false);
  expect(readStores()).toEqual(empty);
});
