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
  const saved = createServerSettingsStore<Rules>({ load: () => request(null), save: request });
  const next = async () => {
    await vi.waitFor(() => expect(requests).not.toEqual([]));
    return requests.shift() as (typeof requests)[number];
  };
  return { saved, server, requests, next };
}

async function loaded() {
  const context = setUp();
  const loading = context.saved.getState().load();
  (await context.next()).resolve();
  await loading;
  return context;
}

test('a rejected choice reverts only its own field', async () => {
  const { saved, next } = await loaded();
  const { choose } = saved.getState();
  const calls = choose('calls', 'никто');
  const photo = choose('photo', 'никто');
  expect(saved.getState()).toMatchObject({ settings: { calls: 'никто', photo: 'никто' } });
  const [first, second] = [await next(), await next()];
  second.resolve();
  await photo;
  first.reject();
  await expect(calls).rejects.toThrow('refused');
  expect(saved.getState()).toMatchObject({ settings: { calls: 'все', photo: 'никто' }, saving: new Set() });
});

test('the last choice of a field wins, and those it overtook are neither sent nor reported', async () => {
  const { saved, server, requests, next } = await loaded();
  const { choose } = saved.getState();
  const first = choose('calls', 'никто');
  const inFlight = await next();
  const others = ['все', 'никто', 'контакты'].map((value) => choose('calls', value));
  inFlight.reject();
  const last = await next();
  expect(last.change).toEqual({ calls: 'контакты' });
  last.resolve();
  await Promise.all([first, ...others]);
  expect(requests).toEqual([]);
  expect([server.calls, saved.getState().settings?.calls]).toEqual(['контакты', 'контакты']);
});

test('a load that started before a change does not undo it', async () => {
  const { saved, next } = await loaded();
  const loading = saved.getState().load();
  const load = await next();
  const change = saved.getState().choose('photo', 'никто');
  (await next()).resolve();
  await change;
  load.resolve();
  await loading;
  expect(saved.getState().settings).toEqual({ calls: 'все', photo: 'никто' });
});
