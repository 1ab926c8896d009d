/**
 * Users and chats for trying the app. Everything is written through the API on behalf of the users, with the
 * clock set back, so it follows the same rules as data from the app.
 */

import type { DemoTools } from './demo-actions.ts';
import { seedBots } from './seed-bots.ts';
import { seedCalls } from './seed-calls.ts';
import { seedCards } from './seed-cards.ts';
import { seedChats } from './seed-chats.ts';
import { seedFamily } from './seed-family.ts';
import { seedFeed } from './seed-feed.ts';
import { seedFiles, seedPhotos } from './seed-files.ts';
import { seedSpaces } from './seed-spaces.ts';
import { seedStickers } from './seed-stickers.ts';

/**
 * Each area is written once into every data folder, including those of earlier versions. Users may have
 * changed the data since: a later area creates its own chats and skips accounts it does not find.
 */
const AREAS = {
  chats: seedChats,
  files: seedFiles,
  cards: seedCards,
  stickers: seedStickers,
  photos: seedPhotos,
  bots: seedBots,
  spaces: seedSpaces,
  family: seedFamily,
  feed: seedFeed,
  moreBots: seedBots, // adds the bots of a later version
  calls: seedCalls,
};

export async function seedDemoData(
  tools: DemoTools,
  areas: Record<string, (tools: DemoTools) => Promise<void>> = AREAS,
) {
  const { db, clock, memory } = tools.core;
  const markSeeded = (area: string) => db.run('INSERT OR IGNORE INTO demo_areas (name) VALUES (?)', area);
  // The first version wrote only the chats, and did not record it.
  if (db.one('SELECT 1 FROM accounts LIMIT 1')) markSeeded('chats');
  for (const [area, seed] of Object.entries(areas)) {
    if (db.one('SELECT 1 FROM demo_areas WHERE name = ?', area)) continue;
    try {
      // After Ctrl+C, a partly written area would pass for a complete one at the next start.
      await db.longTransaction(async () => {
        await seed(tools);
        // Signing in left sessions dated in the past. Codes and cooldowns from that time are cleared below.
        db.run('DELETE FROM sessions WHERE deviceId IS NULL');
        markSeeded(area);
      });
    } finally {
      clock.reset();
      memory.clear();
    }
  }
}
