/**
 * People and chats to try the app with. Everything is written through the API in the people's names, with the
 * clock set back, so it obeys the same rules as what the app writes.
 */
import { fillBots } from './area-bots.ts';
import { fillCalls } from './area-calls.ts';
import { fillCards } from './area-cards.ts';
import { fillChats } from './area-chats.ts';
import { fillFamily } from './area-family.ts';
import { fillFeed } from './area-feed.ts';
import { fillFiles, fillPhotos } from './area-files.ts';
import { fillSpaces } from './area-spaces.ts';
import { fillStickers } from './area-stickers.ts';
import type { DemoTools } from './cast.ts';

/**
 * What is written once into each data folder, also into one that an earlier version made. People have used that
 * since: a later area brings chats of its own, and does without whom it does not find.
 */
const AREAS = {
  chats: fillChats,
  files: fillFiles,
  cards: fillCards,
  stickers: fillStickers,
  photos: fillPhotos,
  bots: fillBots,
  spaces: fillSpaces,
  family: fillFamily,
  feed: fillFeed,
  moreBots: fillBots,
  calls: fillCalls,
};

export async function fillDemoData(
  tools: DemoTools,
  areas: Record<string, (tools: DemoTools) => Promise<void>> = AREAS,
) {
  const { db, clock, memory } = tools.core;
  const remember = (area: string) => db.run('INSERT OR IGNORE INTO demo_areas (name) VALUES (?)', area);
  if (db.one('SELECT 1 FROM accounts LIMIT 1')) remember('chats');
  for (const [area, fill] of Object.entries(areas)) {
    if (db.one('SELECT 1 FROM demo_areas WHERE name = ?', area)) continue;
    try {
      // Half of it, after Ctrl+C, would pass for all of it at the next start.
      await db.longTransaction(async () => {
        await fill(tools);
        // Signing in left sessions in the past, and codes and waits of that time mean nothing now.
        db.run('DELETE FROM sessions WHERE deviceId IS NULL');
        remember(area);
      });
    } finally {
      clock.reset();
      memory.clear();
    }
  }
}
