/** Sticker packs with their images, and the packs each user has installed. */
import { randomUUID } from 'node:crypto';
import type { Core } from '../core/core.ts';

export const STICKER_TABLES = `
CREATE TABLE IF NOT EXISTS sticker_packs (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  ownerId TEXT REFERENCES accounts (id),   -- null: in the public catalog
  createdAt TEXT NOT NULL,
  deletedAt TEXT
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stickers (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,                 -- also the name of its stored file
  packId TEXT NOT NULL REFERENCES sticker_packs (id) ON DELETE CASCADE,
  width INTEGER NOT NULL,
  height INTEGER NOT NULL,
  emojis TEXT NOT NULL,
  mime TEXT NOT NULL,
  deletedAt TEXT                           -- no longer offered, but messages still display it
);
CREATE INDEX IF NOT EXISTS stickers_pack ON stickers (packId);
CREATE TABLE IF NOT EXISTS sticker_installs (
  userId TEXT NOT NULL REFERENCES accounts (id),
  packId TEXT NOT NULL REFERENCES sticker_packs (id) ON DELETE CASCADE,
  position INTEGER NOT NULL,               -- the newest pack comes first
  PRIMARY KEY (userId, packId)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS recent_stickers (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  items TEXT NOT NULL                      -- JSON list
) WITHOUT ROWID;
`;

export interface Pack {
  id: string;
  title: string;
  ownerId: string | null;
  createdAt: string;
}

export interface Sticker {
  id: string;
  packId: string;
  width: number;
  height: number;
  emojis: string;
  mime: string;
}

export const STICKER_FIELDS = 'id, packId, width, height, emojis, mime';

export function createPack(core: Core, title: string, ownerId: string | null): Pack {
  const pack = { id: randomUUID(), title, ownerId, createdAt: core.clock.iso() };
  core.db.run(
    'INSERT INTO sticker_packs (id, title, ownerId, createdAt) VALUES (?, ?, ?, ?)',
    pack.id,
    title,
    ownerId,
    pack.createdAt,
  );
  return pack;
}

export async function addSticker(
  core: Core,
  fields: Omit<Sticker, 'id'>,
  bytes: Uint8Array,
): Promise<Sticker> {
  const sticker = { id: randomUUID(), ...fields };
  await core.files.create(sticker.id, bytes);
  core.db.run(
    `INSERT INTO stickers (${STICKER_FIELDS}) VALUES (?, ?, ?, ?, ?, ?)`,
    sticker.id,
    sticker.packId,
    sticker.width,
    sticker.height,
    sticker.emojis,
    sticker.mime,
  );
  return sticker;
}

export function installPack(core: Core, userId: string, packId: string) {
  core.db.run(
    `INSERT OR IGNORE INTO sticker_installs (userId, packId, position)
       SELECT ?, ?, coalesce(min(position), 0) - 1 FROM sticker_installs WHERE userId = ?`,
    userId,
    packId,
    userId,
  );
}
