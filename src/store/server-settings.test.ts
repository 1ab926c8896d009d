import { expect, test, vi } from 'vitest';
import { createServerSettingsStore } from './server-settings';

interface Rules {
  calls: string;
  photo: string;
}

/** Creates a server that responds when the test tells it to. */
function setUp() {
  const server: Rules = { calls: 'все', photo: 'все' };
  const requests: { resolve(): void; reject(): void; change: Partial<Rules> | null }[] = [];
  const request = (change: Partial<Rules> | null) =>
    new Promise<Rules>((resolve, reject) => {
      const current = { ...server };
      requests.push({
        change,
        resolve: () => resolve(change ? { ...Object.assign(server, change) } : current),
        reject: () => reject(new Error('refused')),
      });
    });
  const store = createServerSettingsStore<Rules>({ load: () => request(null), save: request });
  const nextRequest = async () => {
    await vi.waitFor(() => expect(requests).not.toEqual([]));
    return requests.shift() as (typeof requests)[number];
  };
  return { store, server, requests, nextRequest };
}

async function setUpLoaded() {
  const context = setUp();
  const loading = context.store.getState().load();
  (await context.nextRequest()).resolve();
  await loading;
  return context;
}

test('a rejected choice reverts only its own field', async () => {
  const { store, nextRequest } = await setUpLoaded();
  const { choose } = store.getState();
  const calls = choose('calls', 'никто');
  const photo = choose('photo', 'никто');
  expect(store.getState()).toMatchObject({ settings: { calls: 'никто', photo: 'никто' } });
  const [first, second] = [await nextRequest(), await nextRequest()];
  second.resolve();
  await photo;
  first.reject();
  await expect(calls).rejects.toThrow('refused');
  expect(store.getState()).toMatchObject({ settings: { calls: 'все', photo: 'никто' }, saving: new Set() });
});

test('the last choice of a field wins, and those it overtook are neither sent nor reported', async () => {
  const { store, server, requests, nextRequest } = await setUpLoaded();
  const { choose } = store.getState();
  const first = choose('calls', 'никто');
  const inFlight = await nextRequest();
  const others = ['все', 'никто', 'контакты'].map((value) => choose('calls', value));
  inFlight.reject();
  const last = await nextRequest();
  expect(last.change).toEqual({ calls: 'контакты' });
  last.resolve();
  await Promise.all([first, ...others]);
  expect(requests).toEqual([]);
  expect([server.calls, store.getState().settings?.calls]).toEqual(['контакты', 'контакты']);
});

test('a load that started before a change does not undo it', async () => {
  const { store, nextRequest } = await setUpLoaded();
  const loading = store.getState().load();
  const load = await nextRequest();
  const change = store.getState().choose('photo', 'никто');
  (await nextRequest()).resolve();
  await change;
  load.resolve();
  await loading;
  expect(store.getState().settings).toEqual({ calls: 'все', photo: 'никто' });
});
