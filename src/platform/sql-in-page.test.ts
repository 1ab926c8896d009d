import { readFile } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { isDatabaseCorruptError } from '@/storage/db-errors';
import { initializeSchema } from '@/storage/schema';
import { openMemoryDatabase } from './sql.node';
import { openDatabaseInPage } from './sql-in-page';

// Loads the engine of the web app from its file.
const ENGINE = 'node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm';
vi.mock('../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm', () => ({ default: 'engine' }));
vi.stubGlobal(
  'fetch',
  async () => new Response(await readFile(ENGINE), { headers: { 'content-type': 'application/wasm' } }),
);

test('values are returned unchanged, also by a copy opened from a database image', async () => {
  const db = await openDatabaseInPage();
  await db.exec('CREATE TABLE things (number, fraction, text, missing, bytes)');
  const thing = {
    number: 2 ** 40,
    fraction: 1.5,
    text: 'Привет 👋',
    missing: null,
    bytes: new Uint8Array([0, 255]),
  };
  const written = await db.run('INSERT INTO things VALUES (?, ?, ?, ?, ?)', Object.values(thing));
  expect(written).toEqual({ changes: 1 });
  const copy = await openDatabaseInPage(await db.serialize());
  await copy.run('DELETE FROM things WHERE text = ?', ['other']); // an image is writable
  expect(await copy.getAll('SELECT * FROM things')).toEqual([thing]);
  expect(await copy.getFirst('SELECT * FROM things WHERE number < 0')).toBeNull();
});

test('databases opened at the same time are not mixed up', async () => {
  const [first, second] = await Promise.all([openDatabaseInPage(), openDatabaseInPage()]);
  await first.exec('CREATE TABLE things (id)');
  await second.exec('CREATE TABLE things (id)');
});

test('a database opened from an image can grow', async () => {
  const db = await openDatabaseInPage();
  await db.exec('CREATE TABLE texts (text)');
  const copy = await openDatabaseInPage(await db.serialize());
  const text = 'длинный '.repeat(10_000);
  for (let row = 0; row < 30; row += 1) await copy.run('INSERT INTO texts VALUES (?)', [text]);
  expect(await copy.getFirst('SELECT count(*) AS rows, min(text) AS text FROM texts')).toEqual({
    rows: 30,
    text,
  });
});

test('a query that ran before also finds columns that were added since', async () => {
  const db = await openDatabaseInPage();
  await db.exec('CREATE TABLE things (id PRIMARY KEY); INSERT INTO things VALUES (1)');
  const readThings = () => db.getAll('SELECT * FROM things');
  expect(await readThings()).toEqual([{ id: 1 }]);
  // More than are cached.
  for (let number = 0; number < 200; number += 1) await db.getFirst(`SELECT ${number}`);
  expect(await readThings()).toEqual([{ id: 1 }]);
  await db.exec("ALTER TABLE things ADD COLUMN name DEFAULT 'a'");
  expect(await Promise.all([readThings(), readThings()])).toEqual([
    [{ id: 1, name: 'a' }],
    [{ id: 1, name: 'a' }],
  ]);
});

test('a transaction that the engine has already rolled back fails with the original error', async () => {
  const db = await openDatabaseInPage();
  await db.exec('CREATE TABLE things (id PRIMARY KEY)');
  const insert = 'INSERT OR ROLLBACK INTO things VALUES (?)';
  const twice = db.batch(
    [
      [insert, ['a']],
      [insert, ['a']],
    ],
    { transaction: true },
  );
  await expect(twice).rejects.toThrow('UNIQUE constraint failed');
  await db.batch([['DELETE FROM things'], [insert, ['b']]], { transaction: true });
  expect(await db.getAll('SELECT id FROM things')).toEqual([{ id: 'b' }]);
});

test.each([
  ['in the page', openDatabaseInPage],
  ['used in tests', openMemoryDatabase],
])('the engine %s returns every result of a batch, or rolls back all of it', async (_, open) => {
  const db = await open();
  await db.exec('CREATE TABLE things (id PRIMARY KEY)');
  const [written, , read] = await db.batch<[never, never, { id: string }]>(
    [
      ['INSERT INTO things VALUES (?), (?)', ['a', 'b']],
      ['DELETE FROM things WHERE id = ?', ['a']],
      ['SELECT id FROM things'],
    ],
    { transaction: true },
  );
  expect(written).toEqual({ rows: [], changes: 2 });
  expect(read.rows).toEqual([{ id: 'b' }]);
  const insert = 'INSERT INTO things VALUES (?)';
  const failing = db.batch(
    [
      [insert, ['c']],
      [insert, ['b']],
    ],
    { transaction: true },
  );
  await expect(failing).rejects.toThrow('UNIQUE constraint failed');
  expect(await db.getAll('SELECT id FROM things')).toEqual([{ id: 'b' }]);
});

test('a damaged image is recognised by the engine’s error message', async () => {
  const db = await openDatabaseInPage();
  await initializeSchema(db);
  const image = await db.serialize();
  image.fill(7, 100, 4096); // the list of tables
  const broken = await openDatabaseInPage(image);
  const error = await initializeSchema(broken).catch((reason) => reason);
  expect(isDatabaseCorruptError(error), String(error)).toBe(true);
});
