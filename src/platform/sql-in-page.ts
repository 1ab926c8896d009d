import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { EngineDb, engineWith, restoreImage } from './sql-engine';
import type { RawDb } from './sql-types';
import { openUnits } from './sql-units';

/** Databases for a moment, or for the made-up chats: in the memory of the page, where no other tab has a part in them. */

const startEngine = engineWith((module) => MemoryVFS.create('memory', module));

export async function openInPage(image?: Uint8Array): Promise<RawDb> {
  const { sqlite } = await startEngine();
  const pointer = await sqlite.open_v2(':memory:');
  if (image) await restoreImage(pointer, image);
  return openUnits(new EngineDb(sqlite, pointer));
}
