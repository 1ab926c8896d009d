import { getLocalDb } from './local-db';

/** The key prefix of emoji picked in the panel, which are counted apart from reactions. */
const PANEL_PREFIX = 'text:';

export const recordReactionUsage = (emoji: string) => countUse(emoji);
export const recordEmojiUsage = (emoji: string) => countUse(PANEL_PREFIX + emoji);

async function countUse(key: string): Promise<void> {
  const now = new Date().toISOString();
  const db = await getLocalDb();
  await db.run(
    `INSERT INTO local_reaction_usage (emoji, count, lastUsedAt) VALUES (?, 1, ?)
      ON CONFLICT(emoji) DO UPDATE SET count = count + 1, lastUsedAt = excluded.lastUsedAt`,
    [key, now],
  );
}

export async function getFrequentlyUsedReactions(n: number): Promise<string[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ emoji: string }>(
    `SELECT emoji FROM local_reaction_usage WHERE emoji NOT LIKE '${PANEL_PREFIX}%'
      ORDER BY count DESC, lastUsedAt DESC LIMIT ?`,
    [n],
  );
  return rows.map(({ emoji }) => emoji);
}

/** Emoji picked in the panel come first, then those used only as reactions. */
export async function getFrequentlyUsedEmojis(n: number): Promise<string[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ emoji: string }>(
    `SELECT emoji FROM local_reaction_usage
      ORDER BY emoji LIKE '${PANEL_PREFIX}%' DESC, count DESC, lastUsedAt DESC`,
  );
  const emojis = rows.map(({ emoji }) =>
    emoji.startsWith(PANEL_PREFIX) ? emoji.slice(PANEL_PREFIX.length) : emoji,
  );
  return [...new Set(emojis)].slice(0, n);
}
