import { expect, test, vi } from 'vitest';
import { readDatabaseImage, writeDatabaseImage } from '@/platform/database-images';
import { openDatabase, openMemoryDatabase, type RawDb } from '@/platform/sql';
import { flushFallbackSavesNow, importFallback, openFallback } from './fallback-db';
import { initializeSchema } from './schema';

const CHAT = `INSERT INTO local_conversations (conversationId, type, createdBy, createdAt, updatedAt)
  VALUES (?, 'group', '', '', '')`;
const UNSENT = `INSERT INTO pending_outgoing_messages
  (localPendingId, conversationId, clientMessageId, draftText, sendStatus, createdAt)
  VALUES (?, 'chat', ?, 'Привет', 'pending', '')`;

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

test.each([
  ['too short', new Uint8Array(511)],
  ['without the header', new Uint8Array(1024)],
])('an image that is %s is not opened', async (_, image) => {
  await writeDatabaseImage('odd.db', image);
  expect(await chats(await openFallback('odd.db'))).toEqual([]);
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

test('a second tab neither overwrites the first one nor loses its own unsent messages', async () => {
  const first = await openFallback('tabs.db');
  const second = await openFallback('tabs.db', { besideAnotherTab: true });
  await first.run(CHAT, ['of the first tab']);
  await first.run(UNSENT, ['local-1', '1']);
  await flushFallbackSavesNow();
  await second.run(UNSENT, ['local-2', '2']);
  await flushFallbackSavesNow();

  const next = await openFallback('tabs.db');
  expect(await chats(next)).toEqual(['of the first tab']);
  expect(await waiting(next)).toEqual(['local-1', 'local-2']);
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
  expect(await readDatabaseImage('later.db-kept')).toEqual(unreadable);

  await writeDatabaseImage('later.db-kept', good); // the engine is well again
  const file = await openDatabase('later.db');
  await initializeSchema(file);
  await importFallback(file, 'later.db');
  expect(await chats(file)).toEqual(['new']);
  expect(await waiting(file)).toEqual(['local-1']);
  expect(await readDatabaseImage('later.db-kept')).toBeNull();
});
