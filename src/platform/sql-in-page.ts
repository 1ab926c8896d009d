/** For temporary databases and the decoy chats: in the page's memory, out of reach of other tabs. */
import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { createEngineLoader, EngineDb, restoreDatabaseImage } from './sql-engine';
import { createRawDb } from './sql-raw-db';
import type { RawDb } from './sql-types';

const startEngine = createEngineLoader((module) => MemoryVFS.create('memory', module));

export async function openDatabaseInPage(image?: Uint8Array): Promise<RawDb> {
  const { sqlite } = await startEngine();
  const pointer = await sqlite.open_v2(':memory:');
  if (image) await restoreDatabaseImage(pointer, image);
  return createRawDb(new EngineDb(sqlite, pointer));
}
