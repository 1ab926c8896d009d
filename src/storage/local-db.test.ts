import { existsSync, mkdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { lostDatabaseChannel } from '@/platform/closed-tabs';
import { openDatabase, openMemoryDatabase, type RawDb } from '@/platform/sql';
import { databaseFolder } from '@/platform/sql.node';
import { startCpuTimer } from '../../tests/helpers/cpu-time';
import { listLocalConversations, upsertLocalConversation } from './conversations';
import { isDatabaseCorruptError } from './db-errors';
import { runExclusive, runWebDbOperation, writeTransaction } from './db-queues';
import { getAccountDb, getLocalDb } from './local-db';
import {
  getMessageById,
  listAllUnsentPendingOutgoing,
  upsertMessages,
  upsertPendingOutgoing,
} from './messages';
import { initializeSchema } from './schema';
import { chat, message, signInNewUser, unsent } from './test-fixtures';

vi.mock('@/platform/cross-tab-channel', () => import('../../tests/helpers/cross-tab-channel-mock'));

const CHAT = `INSERT INTO local_conversations (conversationId, type, createdBy, createdAt, updatedAt)
  VALUES (?, 'group', '', '', '')`;
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const countChats = async () => (await listLocalConversations()).length;

afterEach(() => {
  vi.useRealTimers();
});

test('opening a database of an earlier version adds what is missing and keeps its rows', async () => {
  const name = 'brantlow-old-timer.db';
  const db = await openDatabase(name);
  await initializeSchema(db);
  await db.run(CHAT, ['kept']);
  await db.exec(`ALTER TABLE local_conversations DROP COLUMN archived;
    ALTER TABLE pending_outgoing_messages DROP COLUMN optionsJson;
    DROP TABLE local_calls; DROP INDEX idx_local_messages_conv_seqint`);
  await initializeSchema(db);
  const readSchema = () => db.getAll('SELECT type, name, sql FROM sqlite_master ORDER BY name');
  const migratedSchema = await readSchema();
  expect(migratedSchema.map((entry) => (entry as { name: string }).name)).toEqual(
    expect.arrayContaining(['local_calls', 'idx_local_messages_conv_seqint', 'idx_local_calls_created']),
  );
  expect(await db.getFirst('SELECT archived FROM local_conversations')).toEqual({ archived: 0 });
  await db.run("UPDATE pending_outgoing_messages SET optionsJson = '{}'");
  await initializeSchema(db);
  expect(await readSchema()).toEqual(migratedSchema);
  await db.close();
});

/** Returns the columns sorted by name: their order in the table may differ. */
const readColumns = (db: RawDb) =>
  db.getAll(
    `SELECT tables.name AS "table", columns.name, columns.type, "notnull", dflt_value, pk
      FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table' ORDER BY 1, 2`,
  );

test('a database of the first version opens with all its data and the current schema', async () => {
  const scope = signInNewUser();
  const oldDb = await openDatabase(`brantlow-${scope}.db`);
  await oldDb.exec(readFileSync(path.join(import.meta.dirname, 'first-database.sql'), 'utf8'));
  expect(await listLocalConversations()).toEqual([
    chat({
      participantId: 'anna',
      participantIsOnline: true,
      unreadCount: 2,
      muted: true,
      createdBy: 'anna',
      createdAt: 'created',
      updatedAt: 'updated',
      lastMessageSequence: '10',
      pinnedMessagesJson: '[]',
    }),
  ]);
  const stored = message(10, {
    messageId: 'first',
    clientMessageId: 'client',
    cryptoFormat: 'STUB_V1',
    keyVersion: null,
    ciphertext: 'sealed',
    createdAt: 'created',
    prevSequence: '9',
    hiddenLocally: 1,
  });
  expect(await getMessageById('first')).toEqual(stored);
  expect(await listAllUnsentPendingOutgoing()).toEqual([
    unsent('1', {
      sendStatus: 'failed',
      createdAt: 'created',
      attachmentTransferIds: ['upload'],
      optionsJson: '{}',
      conversationType: null,
      peerUserId: null,
    }),
  ]);
  const newDb = await openMemoryDatabase();
  await initializeSchema(newDb);
  expect(await readColumns(oldDb)).toEqual(await readColumns(newDb));
  await oldDb.close();
});

test('two connections can migrate a database at the same time', async () => {
  const name = 'brantlow-two-at-once.db';
  const [one, other] = [await openDatabase(name), await openDatabase(name)];
  await initializeSchema(one);
  await one.exec('ALTER TABLE local_conversations DROP COLUMN archived');
  const { getAll } = other;
  vi.spyOn(other, 'getAll').mockImplementationOnce(async (...query) => {
    const rows = await getAll.apply(other, query);
    await initializeSchema(one);
    return rows;
  });
  await initializeSchema(other);
  expect(await other.getAll('SELECT archived FROM local_conversations')).toEqual([]);
  await Promise.all([one.close(), other.close()]);
});

test.each([
  ['file is not a database', true],
  ['Error code 11: database disk image is malformed', true],
  ['Error code 26', true],
  ['malformed ciphertext', false],
  ['malformed JSON', false],
  ['Error code 14: unable to open database file', false],
  ['server answered: error code 110', false],
])('"%s" means a corrupt file: %s', (text, isCorrupt) => {
  expect(isDatabaseCorruptError(new Error(text))).toBe(isCorrupt);
});

test('a file that is not a database is replaced by an empty one', async () => {
  const scope = signInNewUser();
  writeFileSync(path.join(databaseFolder, `brantlow-${scope}.db`), 'not a database'.repeat(100));
  await upsertLocalConversation(chat());
  expect(await countChats()).toBe(1);
});

test('a file that is in use elsewhere is waited for and never replaced', async () => {
  const databasePath = (scope: string) => path.join(databaseFolder, `brantlow-${scope}.db`);
  const first = signInNewUser();
  mkdirSync(databasePath(first)); // the engine cannot open it
  vi.useFakeTimers();
  const write = upsertLocalConversation(chat());
  await vi.advanceTimersByTimeAsync(1000);
  rmdirSync(databasePath(first));
  await vi.advanceTimersByTimeAsync(1000);
  await write;
  expect(existsSync(databasePath(first))).toBe(true);

  const second = signInNewUser();
  mkdirSync(databasePath(second));
  const secondWrite = upsertLocalConversation(chat());
  await vi.advanceTimersByTimeAsync(10_000);
  await secondWrite;
  expect(await countChats()).toBe(1);
  rmdirSync(databasePath(second)); // still the folder, not a new database
});

test('unsent messages, and writes right after a corruption was detected, are kept', async () => {
  const scope = signInNewUser();
  await upsertLocalConversation(chat());
  await upsertPendingOutgoing(unsent('1'));
  const engine = Object.getPrototypeOf(await openMemoryDatabase()) as RawDb;
  vi.spyOn(engine, 'getAll').mockImplementationOnce(async () => {
    void runWebDbOperation(() => pause(50)); // other operations are queued, so the file is deleted later
    throw new Error('database disk image is malformed');
  });
  await expect(listLocalConversations()).rejects.toThrow('malformed');
  await upsertLocalConversation(chat({ conversationId: 'new' }));
  expect(await countChats()).toBe(1);
  expect(await listAllUnsentPendingOutgoing()).toEqual([
    unsent('1', { optionsJson: null, contentText: null }),
  ]);
  const file = await openDatabase(`brantlow-${scope}.db`);
  expect(await file.getAll('SELECT conversationId FROM local_conversations')).toEqual([
    { conversationId: 'new' },
  ]);
  await file.close();
});

test('a database that was lost with another tab is created again with all tables', async () => {
  signInNewUser();
  await (await getAccountDb()).exec('DROP TABLE local_conversations');
  await expect(countChats()).rejects.toThrow('no such table');
  lostDatabaseChannel.send(null);
  expect(await countChats()).toBe(0);
});

test('a failed transaction leaves nothing behind, and the next one runs', async () => {
  signInNewUser();
  const failing = writeTransaction(async (transaction) => {
    await transaction.run(CHAT, ['half']);
    throw new Error('malformed ciphertext');
  });
  const next = writeTransaction(async (transaction) => {
    await transaction.run(CHAT, ['whole']);
  });
  await expect(failing).rejects.toThrow('malformed ciphertext');
  await next;
  expect((await listLocalConversations()).map((found) => found.conversationId)).toEqual(['whole']);
});

test('a transaction runs again if what it has read changes in the meantime', async () => {
  signInNewUser();
  const chatCounts: number[] = [];
  await writeTransaction(async (transaction) => {
    const chats = await transaction.getAll('SELECT conversationId FROM local_conversations');
    chatCounts.push(chats.length);
    await transaction.run(CHAT, [`after ${chats.length}`]);
    // Written while the transaction runs, without waiting for it.
    if (chatCounts.length === 1) await upsertLocalConversation(chat({ conversationId: 'theirs' }));
  });
  expect(chatCounts).toEqual([0, 1]);
  expect((await listLocalConversations()).map((found) => found.conversationId)).toEqual([
    'theirs',
    'after 1',
  ]);
});

test('an operation that hangs lets the next one run 45 s after its own start, however long it was queued', async () => {
  vi.useFakeTimers();
  const started: string[] = [];
  const operation = (name: string, ms: number) =>
    runWebDbOperation(() => {
      started.push(name);
      return pause(ms);
    });
  void operation('slow', 40_000);
  void operation('hangs', 1_000_000);
  void operation('next', 0);
  await vi.advanceTimersByTimeAsync(40_000 + 44_999);
  expect(started).toEqual(['slow', 'hangs']);
  await vi.advanceTimersByTimeAsync(1);
  expect(started).toEqual(['slow', 'hangs', 'next']);
  await vi.runAllTimersAsync();
});

test('a transaction that hangs lets the next one run, and writes nothing', async () => {
  signInNewUser();
  await getLocalDb();
  vi.useFakeTimers();
  const hanging = writeTransaction(async (transaction) => {
    await transaction.run(CHAT, ['half']);
    await pause(60_000);
    await transaction.run(CHAT, ['late']);
  });
  const failure = expect(hanging).rejects.toThrow('timed out');
  const next = writeTransaction((transaction) => transaction.run(CHAT, ['next']));
  await vi.advanceTimersByTimeAsync(60_000);
  await Promise.all([failure, next]);
  expect((await listLocalConversations()).map(({ conversationId }) => conversationId)).toEqual(['next']);
});

test('writes queued before another user signed in are dropped, even if the first one signs in again', async () => {
  const first = signInNewUser();
  let finish = () => {};
  const running = runExclusive(() => new Promise<string>((resolve) => (finish = () => resolve('done'))));
  const queued = runExclusive(async () => 'must not run');
  await pause(0); // the first one has started
  signInNewUser();
  setActiveAccountScope(first);
  const later = runExclusive(async () => 'runs');
  finish();
  expect(await Promise.all([running, queued, later])).toEqual(['done', undefined, 'runs']);
});

test('each account sees its own database', async () => {
  const first = signInNewUser();
  await upsertLocalConversation(chat());
  signInNewUser();
  expect(await countChats()).toBe(0);
  setActiveAccountScope(first);
  expect(await countChats()).toBe(1);
  const [one, other] = await Promise.all([getAccountDb(), getAccountDb()]);
  expect(one).toBe(other);
});

test('50,000 messages do not slow down opening the database', async () => {
  const scope = signInNewUser();
  const all = Array.from({ length: 50_000 }, (_, index) => message(index + 1));
  await upsertMessages(all);
  const getCpuTime = startCpuTimer();
  const file = await openDatabase(`brantlow-${scope}.db`);
  await initializeSchema(file);
  expect(getCpuTime()).toBeLessThan(150);
  await file.close();
});
