/** Sticker packs: finding, installing and creating them; their images; and users' recent stickers. */
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, integer, nameText, optionalText, records, text, texts } from '../core/input.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';
import { validateStickerImage } from '../core/sticker-image.ts';
import {
  addSticker,
  createPack,
  installPack,
  type Pack,
  STICKER_FIELDS,
  type Sticker,
} from './stickers-store.ts';

const MAX_STICKERS = 120;
const MAX_IMAGE_BYTES = 5_000_000;
/** Base64 needs four characters for three bytes; this is rounded up. */
const MAX_BASE64_LENGTH = MAX_IMAGE_BYTES * 1.4;
const MAX_RECENT_STICKERS = 30;
const CATALOG_PREVIEW_COUNT = 5;

export const stickerRoutes = defineRoutes((api) => {
  api.get('/stickers/packs/mine', ({ core, account }) =>
    core.db
      .all<Pack>(
        `SELECT sticker_packs.* FROM sticker_installs JOIN sticker_packs ON id = packId
          WHERE userId = ? ORDER BY position`,
        account.id,
      )
      .map((pack) => describePack(core, pack, account.id)),
  );

  api.get('/stickers/packs/catalog', ({ core, account, query }) => {
    const searchText = query.q?.trim().toLowerCase() ?? '';
    return core.db
      .all<Pack>('SELECT * FROM sticker_packs WHERE ownerId IS NULL ORDER BY createdAt, id')
      .filter(({ title }) => title.toLowerCase().includes(searchText))
      .map((pack) => {
        const { stickers, ...record } = describePack(core, pack, account.id);
        return { ...record, stickers: stickers.slice(0, CATALOG_PREVIEW_COUNT) };
      });
  });

  // Also for packs outside the catalog: whoever knows the id has received a link.
  api.get('/stickers/packs/:packId', ({ core, account, params }) =>
    describePack(core, requirePack(core, params.packId), account.id),
  );

  api.post('/stickers/packs', ({ core, account, body }) => {
    const title = nameText(body, 'title', 64);
    const pack = core.db.transaction(() => {
      const created = createPack(core, title, account.id);
      installPack(core, account.id, created.id);
      return created;
    });
    return describePack(core, pack, account.id);
  });

  api.delete('/stickers/packs/:packId', ({ core, account, params }) => {
    const { id } = requireOwnPack(core, params.packId, account.id);
    const now = core.clock.iso();
    core.db.transaction(() => {
      core.db.run('DELETE FROM sticker_installs WHERE packId = ?', id);
      core.db.run('UPDATE stickers SET deletedAt = ? WHERE packId = ? AND deletedAt IS NULL', now, id);
      core.db.run('UPDATE sticker_packs SET deletedAt = ? WHERE id = ?', now, id);
    });
  });

  api.post('/stickers/packs/:packId/install', ({ core, account, params }) => {
    installPack(core, account.id, requirePack(core, params.packId).id);
  });

  api.delete('/stickers/packs/:packId/install', ({ core, account, params }) => {
    core.db.run('DELETE FROM sticker_installs WHERE userId = ? AND packId = ?', account.id, params.packId);
  });

  // Packs missing from the request come last.
  api.put('/stickers/packs/order', ({ core, account, body }) => {
    const orderedIds = [...new Set(texts(body, 'packIds', 1000))];
    const installed = core.db
      .all<{ packId: string }>(
        'SELECT packId FROM sticker_installs WHERE userId = ? ORDER BY position',
        account.id,
      )
      .map(({ packId }) => packId);
    const order = [...orderedIds, ...installed.filter((id) => !orderedIds.includes(id))];
    core.db.transaction(() => {
      for (const [position, packId] of order.entries()) {
        core.db.run(
          'UPDATE sticker_installs SET position = ? WHERE userId = ? AND packId = ?',
          position,
          account.id,
          packId,
        );
      }
    });
  });

  api.large.post('/stickers/packs/:packId/stickers', async ({ core, account, params, body }) => {
    const pack = requireOwnPack(core, params.packId, account.id);
    const emojis = text(body, 'emojis', { max: 100 });
    const bytes = Buffer.from(text(body, 'image', { max: MAX_BASE64_LENGTH }), 'base64');
    const image = bytes.length <= MAX_IMAGE_BYTES && validateStickerImage(bytes);
    if (!image) throw fail(400, 'not a PNG or WebP image');
    if (listStickers(core, pack.id).length >= MAX_STICKERS) throw fail(400, 'this pack is full');
    return addSticker(core, { packId: pack.id, emojis, ...image }, bytes);
  });

  api.delete('/stickers/:stickerId', ({ core, account, params }) => {
    const sticker = core.db.one<Sticker>(
      `SELECT ${STICKER_FIELDS} FROM stickers WHERE id = ? AND deletedAt IS NULL`,
      params.stickerId,
    );
    if (!sticker) throw fail(404, 'no such sticker');
    requireOwnPack(core, sticker.packId, account.id);
    core.db.run('UPDATE stickers SET deletedAt = ? WHERE id = ?', core.clock.iso(), sticker.id);
  });

  api.get('/stickers/search', ({ core, account, query }) => {
    const searchText = removeVariationSelectors(query.q ?? '').trim();
    if (!searchText) return [];
    return core.db
      .all<Sticker>(
        `SELECT ${STICKER_FIELDS} FROM stickers WHERE deletedAt IS NULL AND packId IN
           (SELECT id FROM sticker_packs WHERE ownerId IS NULL
             UNION SELECT packId FROM sticker_installs WHERE userId = ?) ORDER BY number`,
        account.id,
      )
      .filter(({ emojis }) => removeVariationSelectors(emojis).includes(searchText));
  });

  api.get('/stickers/recent', ({ core, account }) => {
    const row = core.db.one<{ items: string }>(
      'SELECT items FROM recent_stickers WHERE userId = ?',
      account.id,
    );
    return row ? JSON.parse(row.items) : [];
  });

  api.put('/stickers/recent', ({ core, account, body }) => {
    const items = records(body, 'items', 1000).slice(0, MAX_RECENT_STICKERS).map(readRecentSticker);
    core.db.run(
      'INSERT OR REPLACE INTO recent_stickers (userId, items) VALUES (?, ?)',
      account.id,
      JSON.stringify(items),
    );
  });

  api.get(
    '/stickers/file/:stickerId',
    async ({ core, params }) => {
      const sticker = core.db.one<Sticker>(
        `SELECT ${STICKER_FIELDS} FROM stickers WHERE id = ?`,
        params.stickerId,
      );
      if (!sticker) throw fail(404, 'no such sticker');
      const file = await core.files.open(sticker.id);
      const headers = { 'Cache-Control': 'public, max-age=31536000, immutable' };
      return new FileResponse(sticker.mime, file.createReadStream(), { headers });
    },
    { isPlain: true },
  );
});

/** The same emoji occurs with and without a variation selector. */
const removeVariationSelectors = (emojis: string) => emojis.replaceAll('\uFE0F', '');

function requirePack(core: Core, id: string) {
  const pack = core.db.one<Pack>('SELECT * FROM sticker_packs WHERE id = ? AND deletedAt IS NULL', id);
  if (!pack) throw fail(404, 'no such pack');
  return pack;
}

function requireOwnPack(core: Core, id: string, userId: string) {
  const pack = requirePack(core, id);
  if (pack.ownerId !== userId) throw fail(403, 'not your pack');
  return pack;
}

function listStickers(core: Core, packId: string) {
  return core.db.all<Sticker>(
    `SELECT ${STICKER_FIELDS} FROM stickers WHERE packId = ? AND deletedAt IS NULL ORDER BY number`,
    packId,
  );
}

function describePack(core: Core, { id, title, ownerId }: Pack, userId: string) {
  const stickers = listStickers(core, id);
  return { id, title, stickers, stickerCount: stickers.length, isOwn: ownerId === userId };
}

function readRecentSticker(fields: Fields) {
  return {
    id: text(fields, 'id', { max: 200 }),
    url: text(fields, 'url', { max: 2000 }),
    width: integer(fields, 'width', { min: 1 }),
    height: integer(fields, 'height', { min: 1 }),
    emojis: optionalText(fields, 'emojis', { max: 100 }) ?? undefined,
    packId: optionalText(fields, 'packId', { max: 100 }) ?? undefined,
    mime: optionalText(fields, 'mime', { max: 100 }) ?? undefined,
  };
}
