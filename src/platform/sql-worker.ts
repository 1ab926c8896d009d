import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { EngineDb, engineWith, loadEngine } from './sql-engine';
import type { BatchOptions, SqlStep } from './sql-types';
import type { WorkerAnswer } from './worker-calls';

/** Keeps databases in files of the browser. Only a worker gets files that answer at once, as the engine needs them. */

/** The name of their folder since the first version. */
const FOLDER = 'expo-sqlite';
/** Each database takes one, and another for what the engine notes beside it. */
const FILES = 16;

/** From then on no other tab can open them. */
const takeFiles = engineWith(async (module) => {
  const files = await AccessHandlePoolVFS.create(FOLDER, module);
  await files.addCapacity(Math.max(0, FILES - files.getCapacity()));
  return files;
});

// It is ready when the page knows whose database to open.
loadEngine().catch(() => {});

const databases: EngineDb[] = [];

/** Databases go by their place in the list of those that were opened. */
const calls = {
  async prepare() {
    await takeFiles();
  },
  async open(name: string): Promise<number> {
    const { sqlite } = await takeFiles();
    return databases.push(new EngineDb(sqlite, await sqlite.open_v2(name))) - 1;
  },
  exec: (db: number, sql: string) => databases[db]!.exec(sql),
  ask: (db: number, steps: SqlStep[], options?: BatchOptions) => databases[db]!.ask(steps, options),
  serialize: (db: number) => databases[db]!.serialize(),
  close: (db: number) => databases[db]!.close(),
  async restore(db: number, image: Uint8Array) {
    const { sqlite } = await takeFiles();
    const source = await sqlite.open_v2(':memory:');
    try {
      sqlite.deserialize(source, 'main', image);
      await sqlite.backup(databases[db]!.pointer, 'main', source, 'main');
    } finally {
      await sqlite.close(source);
    }
    // What the engine notes beside the file would stay as large as the image.
    await databases[db]!.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  },
  async remove(name: string) {
    const { files } = await takeFiles();
    for (const ending of ['', '-journal', '-wal']) files.jDelete(name + ending, 0);
  },
};

export type SqlCalls = typeof calls;

export interface SqlQuestion {
  call: keyof SqlCalls;
  args: unknown[];
}

export interface SqlWorkerAnswer extends WorkerAnswer {
  result?: unknown;
}

let last: Promise<unknown> = Promise.resolve();

self.onmessage = ({ data: { id, call, args } }: MessageEvent<SqlQuestion & { id: number }>) => {
  last = last
    .then(() => (calls[call] as (...args: unknown[]) => unknown)(...args))
    .then(
      (result) => self.postMessage({ id, result } satisfies SqlWorkerAnswer),
      ({ name, message }: Error) =>
        self.postMessage({ id, error: { name, message } } satisfies SqlWorkerAnswer),
    );
};
