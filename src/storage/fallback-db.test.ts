import { mkdirSync, rmdirSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { listDatabaseImages, readDatabaseImage, writeDatabaseImage } from '@/platform/database-images';
import { openDatabase, openMemoryDatabase, type RawDb } from '@/platform/sql';
import { databaseFolder } from '@/platform/sql.node';
import { listLocalConversations } from './conversations';
import { backUpUnsentData, importFallback, importUnsentData } from './fallback-db';
import { listAllUnsentPendingOutgoing } from './messages';
import { enqueuePendingOperation, listPendingOperations } from './pending-operations';
import { openPersistedMemoryDb } from './persisted-memory-db';
import { initializeSchema } from './schema';
import { signInNewUser } from './test-fixtures';

const CHAT = `INSERT INTO local_conversations (conversationId, type, createdBy, createdAt, updatedAt)
  VALUES (?, 'group', '', '', '')`;
const UNSENT = `INSERT INTO pending_outgoing_messages
  (localPendingId, conversationId, clientMessageId, draftText, sendStatus, createdAt)
  VALUES (?, 'chat', ?, 'Привет', 'pending', '')`;

const listChatIds = async (db: RawDb) =>
  (await db.getAll<{ id: string }>('SELECT conversationId AS id FROM local_conversations ORDER BY id')).map(
    ({ id }) => id,
  );
const listUnsentIds = async (db: RawDb) =>
  (
    await db.getAll<{ id: string }>('SELECT localPendingId AS id FROM pending_outgoing_messages ORDER BY id')
  ).map(({ id }) => id);

async function openEmptyDatabase() {
  const db = await openMemoryDatabase();
  await initializeSchema(db);
  return db;
}

test('written data survives a restart', async () => {
  const db = await openPersistedMemoryDb('restart.db');
  await db.run(CHAT, ['kept']);
  await db.save!();
  expect(await listChatIds(await openPersistedMemoryDb('restart.db'))).toEqual(['kept']);
});

test('a burst of writes is saved once, after it has ended', async () => {
  vi.useFakeTimers();
  try {
    const db = await openPersistedMemoryDb('burst.db');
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

test('continuous writes are saved along the way', async () => {
  vi.useFakeTimers();
  try {
    const db = await openPersistedMemoryDb('busy.db');
    for (let written = 0; written < 25; written++) {
      await db.run(CHAT, [`chat ${written}`]);
      await vi.advanceTimersByTimeAsync(500);
    }
  } finally {
    vi.useRealTimers();
  }
  await vi.waitFor(async () => expect(await readDatabaseImage('busy.db')).not.toBeNull());
});

test('an engine crash during a save keeps the previous image, and the next save catches up', async () => {
  const db = await openPersistedMemoryDb('crash.db');
  await db.run(CHAT, ['a']);
  await db.save!();
  const previousImage = await readDatabaseImage('crash.db');
  await db.run(CHAT, ['b']);
  const engine = Object.getPrototypeOf(await openMemoryDatabase()) as RawDb;
  vi.spyOn(engine, 'serialize').mockRejectedValueOnce(new Error('memory access out of bounds'));
  await expect(db.save!()).rejects.toThrow('out of bounds');
  expect(Buffer.compare(previousImage!, (await readDatabaseImage('crash.db'))!)).toBe(0);
  await db.save!();
  expect(await listChatIds(await openPersistedMemoryDb('crash.db'))).toEqual(['a', 'b']);
});

test.each([
  ['too short', new Uint8Array(511)],
  ['without the header', new Uint8Array(1024)],
])('an image that is %s is removed instead of opened', async (_, image) => {
  await writeDatabaseImage('odd.db', image);
  expect(await listChatIds(await openPersistedMemoryDb('odd.db'))).toEqual([]);
  expect(await readDatabaseImage('odd.db')).toBeNull();
});

test('a database file that works again imports the unsent messages of its fallback and keeps its own chats', async () => {
  const fallback = await openPersistedMemoryDb('back.db');
  await fallback.run(CHAT, ['older']);
  await fallback.run(UNSENT, ['local-1', '1']);
  await fallback.save!();

  const file = await openEmptyDatabase();
  await file.run(CHAT, ['newer']);
  await importFallback(file, 'back.db');
  expect(await listChatIds(file)).toEqual(['newer']);
  expect(await listUnsentIds(file)).toEqual(['local-1']);
  expect(await readDatabaseImage('back.db')).toBeNull();
});

/**
 * Changes the schema format in the header of an image. The engine knows format 4 and refuses 9 as a future
 * one, although nothing is corrupt.
 */
const withFormat = (image: Uint8Array | null, format: 4 | 9) => image!.with(47, format);

test('an image that the engine temporarily cannot open survives the next save', async () => {
  const previousDb = await openPersistedMemoryDb('later.db');
  await previousDb.run(UNSENT, ['local-1', '1']);
  await previousDb.save!();
  const originalImage = await readDatabaseImage('later.db');
  if (!originalImage) throw new Error('nothing was saved');
  const unreadable = withFormat(originalImage, 9);
  await writeDatabaseImage('later.db', unreadable);

  const fresh = await openPersistedMemoryDb('later.db');
  await fresh.run(CHAT, ['new']);
  await fresh.save!();
  expect(Buffer.compare(unreadable, (await readDatabaseImage('later.db-kept'))!)).toBe(0);

  await writeDatabaseImage('later.db-kept', originalImage); // the engine works again
  const file = await openDatabase('later.db');
  await initializeSchema(file);
  await importFallback(file, 'later.db');
  expect(await listChatIds(file)).toEqual(['new']);
  expect(await listUnsentIds(file)).toEqual(['local-1']);
  expect(await readDatabaseImage('later.db-kept')).toBeNull();
});

test('every image that the engine cannot open is backed up once', async () => {
  for (const id of ['local-1', 'local-2']) {
    const db = await openEmptyDatabase();
    await db.run(UNSENT, [id, id]);
    await writeDatabaseImage('twice.db', withFormat(await db.serialize(), 9));
    for (let start = 0; start < 2; start++) await openPersistedMemoryDb('twice.db');
  }
  const backups = (await listDatabaseImages()).filter((name) => name.startsWith('twice.db-'));
  expect(backups).toHaveLength(2);
  for (const name of backups) await writeDatabaseImage(name, withFormat(await readDatabaseImage(name), 4));
  const file = await openEmptyDatabase();
  await importUnsentData(file, 'twice.db');
  expect(await listUnsentIds(file)).toEqual(['local-1', 'local-2']);
});

test('the unsent messages of a corrupt database do not replace those of an earlier one', async () => {
  for (const id of ['local-1', 'local-2']) {
    const corrupt = await openEmptyDatabase();
    await corrupt.run(UNSENT, [id, id]);
    await backUpUnsentData(corrupt, 'again.db');
  }
  const file = await openEmptyDatabase();
  await importUnsentData(file, 'again.db');
  expect(await listUnsentIds(file)).toEqual(['local-1', 'local-2']);
});

test('an image is deleted only once its unsent messages are stored elsewhere', async () => {
  const broken = await openEmptyDatabase();
  await broken.run(UNSENT, ['local-1', '1']);
  await writeDatabaseImage('left.db-rescued', await broken.serialize());
  const db = await openPersistedMemoryDb('left.db');
  vi.spyOn(Object.getPrototypeOf(broken) as RawDb, 'serialize').mockRejectedValueOnce(new Error('no memory'));
  await importUnsentData(db, 'left.db');
  expect(await readDatabaseImage('left.db-rescued')).not.toBeNull();
  await importUnsentData(db, 'left.db');
  expect(await readDatabaseImage('left.db-rescued')).toBeNull();
  expect(await listUnsentIds(await openPersistedMemoryDb('left.db'))).toEqual(['local-1']);
});

test('a change restored from an image is sent before those queued since', async () => {
  const name = `brantlow-${signInNewUser()}.db`;
  const newer = { operationId: 'newer', dedupeKey: 'newer', kind: 'message_edit', payload: null } as const;
  await enqueuePendingOperation({ ...newer, conversationId: 'chat', targetId: 'message' });
  const image = await openEmptyDatabase();
  await image.run(`INSERT INTO pending_operations (operationId, dedupeKey, kind, conversationId, createdAt)
    VALUES ('older', 'older', 'message_edit', 'chat', '2026-01-01T00:00:00.000Z')`);
  await writeDatabaseImage(`${name}-rescued`, await image.serialize());
  await importUnsentData(await openDatabase(name), name);
  const pending = await listPendingOperations();
  expect(pending.map(({ operationId }) => operationId)).toEqual(['older', 'newer']);
});

/** Returns an image with a chat and an unsent message, in which the table of chats is unreadable. */
async function createCorruptImage() {
  const db = await openEmptyDatabase();
  await db.run(CHAT, ['lost']);
  await db.run(UNSENT, ['local-1', '1']);
  const table = await db.getFirst<{ rootpage: number }>(
    "SELECT rootpage FROM sqlite_master WHERE name = 'local_conversations'",
  );
  const { page_size: pageSize } = (await db.getFirst<{ page_size: number }>('PRAGMA page_size'))!;
  const image = await db.serialize();
  const pageEnd = table!.rootpage * pageSize; // pages are numbered from 1
  return image.fill(7, pageEnd - pageSize, pageEnd);
}

test('only the readable unsent data of a corrupt image is imported into the database file', async () => {
  await writeDatabaseImage('broken.db', await createCorruptImage());
  const file = await openDatabase('broken.db');
  await initializeSchema(file);
  await importFallback(file, 'broken.db');
  expect(await listChatIds(file)).toEqual([]);
  expect(await listUnsentIds(file)).toEqual(['local-1']);
  expect(await readDatabaseImage('broken.db')).toBeNull();
});

test('a corrupt in-memory database is replaced by a new one, which keeps the unsent messages', async () => {
  const name = `brantlow-${signInNewUser()}.db`;
  const file = path.join(databaseFolder, name);
  mkdirSync(file); // the engine cannot open it
  await writeDatabaseImage(name, await createCorruptImage());
  vi.useFakeTimers();
  try {
    const rejection = expect(listLocalConversations()).rejects.toThrow('malformed');
    await vi.advanceTimersByTimeAsync(10_000);
    await rejection;
    const unsent = listAllUnsentPendingOutgoing();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await unsent).toHaveLength(1);
    expect(await listLocalConversations()).toEqual([]);
  } finally {
    vi.useRealTimers();
    rmdirSync(file);
  }
});
