import { readFile } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { batchWrites } from './batched-writes';
import { openMemoryFile, type SyncFile } from './memory-files';
import { createEngineLoader, EngineDb } from './sql-engine';

// Loads the engine of the web app from its file.
vi.mock('../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm', () => ({ default: 'engine' }));
vi.stubGlobal('fetch', async () => {
  const engine = await readFile('node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm');
  return new Response(engine, { headers: { 'content-type': 'application/wasm' } });
});

/** Files outlive the engine. */
const disk = new Map<string, SyncFile>();
let writes = 0;
const folder = {
  getDirectoryHandle: async () => folder,
  async getFileHandle(name: string) {
    if (!disk.has(name)) disk.set(name, await openMemoryFile(name));
    const file = disk.get(name)!;
    const bytesOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
      new Uint8Array(buffer, byteOffset, byteLength); // some are arrays of larger numbers
    const createSyncAccessHandle = async (): Promise<SyncFile> => ({
      ...file,
      read: (bytes, at) => file.read(bytesOf(bytes), at),
      write(bytes, at) {
        writes += 1;
        return file.write(bytesOf(bytes), at);
      },
    });
    return { kind: 'file', createSyncAccessHandle };
  },
  async *[Symbol.asyncIterator]() {
    for (const name of disk.keys()) yield [name, await folder.getFileHandle(name)] as const;
  },
};
vi.stubGlobal('navigator', { storage: { getDirectory: async () => folder } });

async function openDatabase() {
  const { sqlite } = await createEngineLoader(async (module) => {
    const files = await AccessHandlePoolVFS.create('files', module);
    batchWrites(files);
    return files;
  })();
  const db = new EngineDb(sqlite, await sqlite.open_v2('chats.db'));
  await db.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;');
  return db;
}

test('a transaction takes a single write, and acknowledged data survives a crash', async () => {
  const db = await openDatabase();
  await db.exec('CREATE TABLE texts (id INTEGER PRIMARY KEY, text)');
  writes = 0;
  const inserts: [string][] = [["INSERT INTO texts VALUES (1, 'a')"], ["INSERT INTO texts VALUES (2, 'b')"]];
  await db.runBatch(inserts, { transaction: true });
  expect(writes).toBe(1);

  // With a small cache, the engine reads pages of a transaction back from its log and writes them there
  // again.
  await db.exec('PRAGMA cache_size = 10');
  const insertMany = `WITH RECURSIVE n(id) AS (SELECT 3 UNION ALL SELECT id + 1 FROM n WHERE id < 3000)
    INSERT INTO texts SELECT id, hex(randomblob(200)) FROM n`;
  const changeAll: [string][] = [
    [insertMany],
    ["UPDATE texts SET text = text || '!'"],
    ["UPDATE texts SET text = text || '?'"],
  ];
  await db.runBatch(changeAll, { transaction: true });
  await db.runBatch([["INSERT INTO texts VALUES (3001, 'last!?')"]]);

  const dbAfterCrash = await openDatabase();
  const results = await dbAfterCrash.runBatch([
    ["SELECT count(*) FROM texts WHERE text LIKE '%!?'"],
    ['PRAGMA integrity_check'],
  ]);
  expect(results.map(({ rows }) => rows[0]![0])).toEqual([3001, 'ok']);
});
