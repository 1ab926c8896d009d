import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { EngineDb, engineWith, restoreImage } from './sql-engine';
import type { RawDb } from './sql-types';
import { openUnits } from './sql-units';

/** For temporary databases and the decoy chats: in the page's memory, out of reach of other tabs. */

const startEngine = engineWith((module) => MemoryVFS.create('memory', module));

export async function openInPage(image?: Uint8Array): Promise<RawDb> {
  const { sqlite } = await startEngine();
  const pointer = await sqlite.open_v2(':memory:');
  if (image) await restoreImage(pointer, image);
  return openUnits(new EngineDb(sqlite, pointer));
}
