import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { EngineDb, engineWith, restoreImage } from './sql-engine';
import type { RawDb } from './sql-types';
import { openUnits } from './sql-units';

/**
 * Databases in the memory of the page, for when another tab holds the files or the browser has none. They need no
 * worker.
 */

const startEngine = engineWith((module) => MemoryVFS.create('memory', module));

export async function openInPage(image?: Uint8Array): Promise<RawDb> {
  const { sqlite } = await startEngine();
  const pointer = await sqlite.open_v2(':memory:');
  if (image) await restoreImage(pointer, image);
  return openUnits(new EngineDb(sqlite, pointer));
}
