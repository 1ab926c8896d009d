import { expect, test, vi } from 'vitest';
import { createServerSettingsStore } from './server-settings';

interface Rules {
  calls: string;
  photo: string;
}

/** Creates a server that responds when the test tells it to. */
function setUp() {
  const server: Rules = { calls: 'все', photo: 'все' };
  const answers: { accept(): void; refuse(): void; change: Partial<Rules> | null }[] = [];
  const ask = (change: Partial<Rules> | null) =>
    new Promise<Rules>((resolve, reject) => {
      const met = { ...server };
      answers.push({
        change,
        accept: () => resolve(change ? { ...Object.assign(server, change) } : met),
        refuse: () => reject(new Error('refused')),
      });
    });
  const saved = createServerSettingsStore<Rules>({ load: () => ask(null), save: ask });
  const next = async () => {
    await vi.waitFor(() => expect(answers).not.toEqual([]));
    return answers.shift() as (typeof answers)[number];
  };
  return { saved, server, answers, next };
}

async function loaded() {
  const world = setUp();
  const loading = world.saved.getState().load();
  (await world.next()).accept();
  await loading;
  return world;
}

test('a rejected choice reverts only its own field', async () => {
  const { saved, next } = await loaded();
  const { choose } = saved.getState();
  const calls = choose('calls', 'никто');
  const photo = choose('photo', 'никто');
  expect(saved.getState()).toMatchObject({ settings: { calls: 'никто', photo: 'никто' } });
  const [first, second] = [await next(), await next()];
  second.accept();
  await photo;
  first.refuse();
  await expect(calls).rejects.toThrow('refused');
  expect(saved.getState()).toMatchObject({ settings: { calls: 'все', photo: 'никто' }, saving: new Set() });
});

test('the last choice of a field wins, and those it overtook are neither sent nor reported', async () => {
  const { saved, server, answers, next } = await loaded();
  const { choose } = saved.getState();
  const first = choose('calls', 'никто');
  const begun = await next();
  const others = ['все', 'никто', 'контакты'].map((value) => choose('calls', value));
  begun.refuse();
  const last = await next();
  expect(last.change).toEqual({ calls: 'контакты' });
  last.accept();
  await Promise.all([first, ...others]);
  expect(answers).toEqual([]);
  expect([server.calls, saved.getState().settings?.calls]).toEqual(['контакты', 'контакты']);
});

test('a load that started before a change does not undo it', async () => {
  const { saved, next } = await loaded();
  const loading = saved.getState().load();
  const load = await next();
  const choosing = saved.getState().choose('photo', 'никто');
  (await next()).accept();
  await choosing;
  load.accept();
  await loading;
  expect(saved.getState().settings).toEqual({ calls: 'все', photo: 'никто' });
});
