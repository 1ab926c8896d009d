/**
 * JSON strings by key, for the feed, opened chats and spaces. Each key belongs to the module that writes it.
 */
import { getLocalDb } from './local-db';

export async function saveFeedCache(key: string, json: string): Promise<void> {
  const db = await getLocalDb();
  await db.run(
    `INSERT INTO local_feed_cache (key, json, updatedAt) VALUES (?, ?, ?)
      ON CONFLICT(key) DO UPDATE SET json = excluded.json, updatedAt = excluded.updatedAt`,
    [key, json, new Date().toISOString()],
  );
}

export async function loadFeedCache(key: string): Promise<string | null> {
  const db = await getLocalDb();
  const row = await db.getFirst<{ json: string }>('SELECT json FROM local_feed_cache WHERE key = ?', [key]);
  return row?.json ?? null;
}

export async function loadFeedCacheByPrefix(prefix: string): Promise<{ key: string; json: string }[]> {
  const db = await getLocalDb();
  return db.getAll('SELECT key, json FROM local_feed_cache WHERE key >= ? AND key < ?', [
    prefix,
    `${prefix}\uFFFF`,
  ]);
}

export async function deleteFeedCache(key: string): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM local_feed_cache WHERE key = ?', [key]);
}
