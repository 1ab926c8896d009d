import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { callApi, signIn } from '../../tests/helpers/api-user';
import { startServer } from '../../tests/helpers/server';
import { tables } from '../api/index.ts';
import { Database } from '../core/database.ts';
import { type DemoTools, PEOPLE } from './demo-actions.ts';
import { seedDemoData } from './demo-data.ts';

let dataFolder: string;
beforeEach(() => {
  dataFolder = mkdtempSync(path.join(tmpdir(), 'kestrup-'));
});
afterEach(() => rmSync(dataFolder, { recursive: true }));

test('demo data is written completely or not at all, and a later version adds only what is new', async () => {
  const starting = startServer({ dataFolder, demoData: true });
  // Another process sees exactly what Ctrl+C would leave behind.
  const counts = new Set<number>();
  let file: Database | undefined;
  const polling = setInterval(() => {
    // Opening compares all tables, so once is enough.
    file ??= new Database(tables, path.join(dataFolder, 'kestrup.db'));
    counts.add(file.one<{ count: number }>('SELECT count(*) AS count FROM accounts')!.count);
  }, 20);
  const server = await starting;
  clearInterval(polling);
  file?.close();
  const people = server.people.list();
  server.core.db.run('DELETE FROM demo_areas'); // data folders of the first version have no such records
  await server.close();
  expect([...counts].filter((count) => count < PEOPLE.length)).toEqual([0]);

  const restarted = await startServer({ dataFolder, demoData: true });
  expect(restarted.people.list()).toEqual(people);
  expect(people.every(({ password, isBot }) => isBot || password)).toBe(true);

  const guests = async (tools: DemoTools) => {
    await tools.people.create({ username: 'late_guest' });
  };
  for (const _start of [1, 2])
    await seedDemoData({ ...restarted, api: {} as never }, { chats: guests, guests });
  expect(restarted.people.list()).toHaveLength(people.length + 1);
  await restarted.close();
});

test('the feed of the first demo user is in order of time', async () => {
  const server = await startServer({ demoData: true });
  const { messages } = await callApi(await signIn(server, server.people.list()[0]), 'GET /feed?limit=100');
  const dates = messages.map(({ createdAt }: { createdAt: string }) => createdAt);
  expect(dates).toEqual([...dates].sort().reverse());
  await server.close();
});
