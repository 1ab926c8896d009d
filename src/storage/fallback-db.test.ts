import { mkdirSync, rmdirSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { listDatabaseImages, readDatabaseImage, writeDatabaseImage } from '@/platform/database-images';
import { openDatabase, openMemoryDatabase, type RawDb } from '@/platform/sql';
import { databaseFolder } from '@/platform/sql.node';
import { listLocalConversations } from './conversations';
import {
  flushFallbackSavesNow,
  importFallback,
  openFallback,
  saveUnsentNow,
  takeOverFile,
  takeOverUnsent,
} from './fallback-db';
import { listAllUnsentPendingOutgoing } from './messages';
import { initializeSchema } from './schema';
import { signInSomebodyNew } from './test-records';

// Three tabs are open: the first, the one that holds this lock, and ours.
vi.mock('@/platform/cross-tab-lock', () => import('@/platform/cross-tab-lock.web'));
let closeSecondTab = () => {};
void navigator.locks.request(
  'kestrup-tab-2',
  () => new Promise<void>((resolve) => (closeSecondTab = resolve)),
);

const CHAT = `INSERT INTO local_conversations (conversationId, type, createdBy, createdAt, updatedAt)
  VALUES (?, 'group', '', '', '')`;
const UNSENT = `INSERT INTO pending_outgoing_messages
  (localPendingId, conversationId, clientMessageId, draftText, sendStatus, createdAt)
  VALUES (?, 'chat', ?, 'Привет', 'pending', '')`;

const READ = "INSERT INTO own_read_marks (conversationId, sequence, toldSequence) VALUES ('chat', ?, ?)";

const chats = async (db: RawDb) =>
  (await db.getAll<{ id: string }>('SELECT conversationId AS id FROM local_conversations ORDER BY id')).map(
    ({ id }) => id,
  );
const waiting = async (db: RawDb) =>
  (
    await db.getAll<{ id: string }>('SELECT localPendingId AS id FROM pending_outgoing_messages ORDER BY id')
  ).map(({ id }) => id);

async function emptyDatabase() {
  const db = await openMemoryDatabase();
  await initializeSchema(db);
  return db;
}

test('what was written is there after a restart', async () => {
  const db = await openFallback('restart.db');
  await db.run(CHAT, ['kept']);
  await flushFallbackSavesNow();
  expect(await chats(await openFallback('restart.db'))).toEqual(['kept']);
});

test('a burst of writes is saved once, after it has ended', async () => {
  vi.useFakeTimers();
  try {
    const db = await openFallback('burst.db');
    for (const id of ['a', 'b', 'c']) {
      await db.run(CHAT, [id]);
      await vi.advanceTimersByTimeAsync(500);
    }
    expect(await readDatabaseImage('burst.db')).toBeNull();
    await vi.advanceTimersByTimeAsync(300);
  } finally {
    vi.useRealTimers();
  }
  await vi.waitFor(async () => expect(await readDatabaseImage('burst.db')).not.toBeNull());
});

test('an engine that crashes while it saves leaves the image before, and the next save makes up for it', async () => {
  const db = await openFallback('crash.db');
  await db.run(CHAT, ['a']);
  await flushFallbackSavesNow();
  const before = await readDatabaseImage('crash.db');
  await db.run(CHAT, ['b']);
  const engine = Object.getPrototypeOf(await openMemoryDatabase()) as RawDb;
  vi.spyOn(engine, 'serialize').mockRejectedValueOnce(new Error('memory access out of bounds'));
  await flushFallbackSavesNow();
  expect(Buffer.compare(before!, (await readDatabaseImage('crash.db'))!)).toBe(0);
  await flushFallbackSavesNow();
  expect(await chats(await openFallback('crash.db'))).toEqual(['a', 'b']);
});

test.each([
  ['too short', new Uint8Array(511)],
  ['without the header', new Uint8Array(1024)],
])('an image that is %s is not opened, and removed', async (_, image) => {
  await writeDatabaseImage('odd.db', image);
  await writeDatabaseImage('odd.db-tab-7', image);
  expect(await chats(await openFallback('odd.db'))).toEqual([]);
  expect([await readDatabaseImage('odd.db'), await readDatabaseImage('odd.db-tab-7')]).toEqual([null, null]);
});

test('the file that works again takes over unsent work, and its own chats stay', async () => {
  const fallback = await openFallback('back.db');
  await fallback.run(CHAT, ['older']);
  await fallback.run(UNSENT, ['local-1', '1']);
  await flushFallbackSavesNow();

  const file = await emptyDatabase();
  await file.run(CHAT, ['newer']);
  await importFallback(file, 'back.db');
  expect(await chats(file)).toEqual(['newer']);
  expect(await waiting(file)).toEqual(['local-1']);
  expect(await readDatabaseImage('back.db')).toBeNull();
});

test('a further tab neither overwrites the others nor loses its own unsent messages', async () => {
  const first = await openFallback('tabs.db');
  const third = await openFallback('tabs.db', { besideAnotherTab: true });
  await first.run(CHAT, ['of the first tab']);
  await first.run(UNSENT, ['local-1', '1']);
  await flushFallbackSavesNow();
  expect(await waiting(third)).toEqual([]);
  await third.run(UNSENT, ['local-3', '3']);
  await flushFallbackSavesNow();

  const next = await openFallback('tabs.db');
  expect(await chats(next)).toEqual(['of the first tab']);
  expect(await waiting(next)).toEqual(['local-1', 'local-3']);
});

test('what a tab has not sent is taken over with its uploads, but only when it is closed', async () => {
  const second = await emptyDatabase();
  await second.run(UNSENT, ['local-2', '2']);
  for (const direction of ['upload', 'download']) {
    await second.run(
      `INSERT INTO local_attachment_transfers
        (id, direction, status, conversationId, name, mime, kind, createdAt, updatedAt)
        VALUES (?1, ?1, 'in_progress', 'chat', '', '', 'file', '', '')`,
      [direction],
    );
  }
  await second.run(READ, [9, 5]);
  await writeDatabaseImage('closed.db-tab-2', await second.serialize());
  const first = await openFallback('closed.db');
  await first.run(READ, [7, 7]);
  const onTabClosed = vi.fn();
  expect(await takeOverUnsent(first, 'closed.db', onTabClosed)).toBe(false);
  expect(await waiting(first)).toEqual([]);

  closeSecondTab();
  await vi.waitFor(() => expect(onTabClosed).toHaveBeenCalledOnce());
  expect(await takeOverUnsent(first, 'closed.db')).toBe(true);
  expect(await waiting(first)).toEqual(['local-2']);
  expect(await first.getAll('SELECT id FROM local_attachment_transfers')).toEqual([{ id: 'upload' }]);
  expect(await first.getAll('SELECT sequence, toldSequence FROM own_read_marks')).toEqual([
    { sequence: 9, toldSequence: 7 },
  ]);
  expect(await readDatabaseImage('closed.db-tab-2')).toBeNull();
});

test('what other tabs have left unsent moves to one beside the file, also when only that is open', async () => {
  const file = await openDatabase('left.db');
  await initializeSchema(file);
  await file.run(UNSENT, ['local-1', '1']);
  await file.close();
  const further = await openFallback('left.db', { besideAnotherTab: true });
  expect(await takeOverFile(further, 'left.db', () => {})).toBe(true);
  expect(await waiting(further)).toEqual(['local-1']);
  expect(await waiting(await openDatabase('left.db'))).toEqual([]);

  const closed = await emptyDatabase();
  await closed.run(UNSENT, ['local-4', '4']);
  await writeDatabaseImage('left.db-tab-4-unsent', await closed.serialize());
  expect(await takeOverUnsent(further, 'left.db', undefined, { besideAnotherTab: true })).toBe(true);
  expect(await waiting(further)).toEqual(['local-1', 'local-4']);
  expect((await listDatabaseImages()).filter((image) => image.startsWith('left.db'))).toEqual([
    'left.db-tab-3-unsent',
  ]);
});

test('a further tab saves at once only what the server lacks, and the rest a minute later', async () => {
  const imagesAre = (endings: string[]) =>
    vi.waitFor(async () => {
      const names = (await listDatabaseImages()).filter((image) => image.startsWith('hurry.db')).sort();
      expect(names).toEqual(endings.map((ending) => `hurry.db-tab-3${ending}`));
    });
  vi.useFakeTimers();
  try {
    const db = await openFallback('hurry.db', { besideAnotherTab: true });
    await db.run(CHAT, ['of the server']);
    await vi.advanceTimersByTimeAsync(1000);
    await db.batch(
      [
        [UNSENT, ['local-1', '1']],
        [UNSENT, ['local-2', '2']],
      ],
      { transaction: true },
    );
    await vi.advanceTimersByTimeAsync(1000);
    await imagesAre(['-unsent']);
    expect((await readDatabaseImage('hurry.db-tab-3-unsent'))!.length).toBeLessThan(50_000);
    await vi.advanceTimersByTimeAsync(60_000);
    await imagesAre(['', '-unsent']);
    await db.run("DELETE FROM pending_outgoing_messages WHERE localPendingId = 'local-1'");
    await vi.advanceTimersByTimeAsync(1000);
  } finally {
    vi.useRealTimers();
  }
  await saveUnsentNow(); // it may still be under way
  const again = await openFallback('hurry.db', { besideAnotherTab: true });
  expect(await chats(again)).toEqual(['of the server']);
  expect(await waiting(again)).toEqual(['local-2']);
});

test('an image that the engine cannot open now is not lost to the next save', async () => {
  const before = await openFallback('later.db');
  await before.run(UNSENT, ['local-1', '1']);
  await flushFallbackSavesNow();
  const good = await readDatabaseImage('later.db');
  if (!good) throw new Error('nothing was saved');
  const unreadable = good.slice();
  unreadable[47] = 9; // a format of the future: the engine refuses it, nothing is broken
  await writeDatabaseImage('later.db', unreadable);

  const fresh = await openFallback('later.db');
  await fresh.run(CHAT, ['new']);
  await flushFallbackSavesNow();
  expect(Buffer.compare(unreadable, (await readDatabaseImage('later.db-kept'))!)).toBe(0);

  await writeDatabaseImage('later.db-kept', good); // the engine is well again
  const file = await openDatabase('later.db');
  await initializeSchema(file);
  await importFallback(file, 'later.db');
  expect(await chats(file)).toEqual(['new']);
  expect(await waiting(file)).toEqual(['local-1']);
  expect(await readDatabaseImage('later.db-kept')).toBeNull();
});

/** An image with a chat and an unsent message, whose table of chats cannot be read. */
async function brokenImage() {
  const db = await emptyDatabase();
  await db.run(CHAT, ['lost']);
  await db.run(UNSENT, ['local-1', '1']);
  const table = await db.getFirst<{ rootpage: number }>(
    "SELECT rootpage FROM sqlite_master WHERE name = 'local_conversations'",
  );
  const size = await db.getFirst<{ page_size: number }>('PRAGMA page_size');
  const image = await db.serialize();
  const end = table!.rootpage * size!.page_size;
  return image.fill(7, end - size!.page_size, end);
}

test('a broken image does not break the file, which takes over what can still be read', async () => {
  await writeDatabaseImage('broken.db', await brokenImage());
  const file = await openDatabase('broken.db');
  await initializeSchema(file);
  await importFallback(file, 'broken.db');
  expect(await chats(file)).toEqual([]);
  expect(await waiting(file)).toEqual(['local-1']);
  expect(await readDatabaseImage('broken.db')).toBeNull();
});

test('a database in memory that turns out broken makes way for a new one, which keeps the unsent messages', async () => {
  const name = `brantlow-${signInSomebodyNew()}.db`;
  const file = path.join(databaseFolder, name);
  mkdirSync(file); // the engine cannot open it
  await writeDatabaseImage(name, await brokenImage());
  vi.useFakeTimers();
  try {
    const refused = expect(listLocalConversations()).rejects.toThrow('malformed');
    await vi.advanceTimersByTimeAsync(10_000);
    await refused;
    const unsent = listAllUnsentPendingOutgoing();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await unsent).toHaveLength(1);
    expect(await listLocalConversations()).toEqual([]);
  } finally {
    vi.useRealTimers();
    rmdirSync(file);
  }
});
