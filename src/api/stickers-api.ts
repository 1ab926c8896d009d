import type { StickerLink } from '@/model/contents/sticker';
import { parseAll, parseOne } from '@/model/parsers/parser';
import { parseSticker, parseStickerLink, parseStickerPack } from '@/model/parsers/stickers';
import type { GifResult, Sticker, StickerPack } from '@/model/types/stickers';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { settings } from '@/settings';
import { createGifSearch } from './gifs-api';
import { buildQueryString } from './query-string';

const UPLOAD_OPTIONS = { ...AUTH, timeoutMs: 60_000 };

/** Returns installed and own packs in the user's order. */
export async function fetchMyPacks(): Promise<StickerPack[]> {
  return parseAll(await apiClient.get('/stickers/packs/mine', AUTH), parseStickerPack);
}

/** Returns public packs, possibly with only their first stickers. */
export async function fetchCatalog(query = ''): Promise<StickerPack[]> {
  const path = `/stickers/packs/catalog${buildQueryString({ q: query.trim() })}`;
  return parseAll(await apiClient.get(path, AUTH), parseStickerPack);
}

export async function fetchPack(packId: string): Promise<StickerPack> {
  return parseOne(await apiClient.get(apiPath`/stickers/packs/${packId}`, AUTH), parseStickerPack);
}

/** Finds stickers for an emoji. */
export async function searchStickers(query: string): Promise<Sticker[]> {
  return parseAll(
    await apiClient.get(`/stickers/search${buildQueryString({ q: query })}`, AUTH),
    parseSticker,
  );
}

export const searchGifStickers = createGifSearch(() => '/gifs/stickers');

export async function installPack(packId: string): Promise<void> {
  await apiClient.post(apiPath`/stickers/packs/${packId}/install`, undefined, AUTH_IDEMPOTENT);
}

export async function uninstallPack(packId: string): Promise<void> {
  await ensureDeleted(apiPath`/stickers/packs/${packId}/install`, AUTH);
}

export async function reorderPacks(packIds: string[]): Promise<void> {
  await apiClient.put('/stickers/packs/order', { packIds }, AUTH);
}

export async function createPack(title: string): Promise<StickerPack> {
  return parseOne(await apiClient.post('/stickers/packs', { title }, AUTH), parseStickerPack);
}

/** `image` is an image in base64, `emojis` the emoji it stands for. */
export async function addSticker(packId: string, image: string, emojis: string): Promise<Sticker> {
  const path = apiPath`/stickers/packs/${packId}/stickers`;
  return parseOne(await apiClient.post(path, { image, emojis }, UPLOAD_OPTIONS), parseSticker);
}

export async function deleteSticker(stickerId: string): Promise<void> {
  await ensureDeleted(apiPath`/stickers/${stickerId}`, AUTH);
}

/** Deletes the pack for everyone who has installed it, too. */
export async function deletePack(packId: string): Promise<void> {
  await ensureDeleted(apiPath`/stickers/packs/${packId}`, AUTH);
}

export async function fetchRecentStickers(): Promise<StickerLink[]> {
  return parseAll(await apiClient.get('/stickers/recent', AUTH), parseStickerLink);
}

export async function putRecentStickers(items: StickerLink[]): Promise<void> {
  await apiClient.put('/stickers/recent', { items }, AUTH);
}

export const stickerFileUrl = (stickerId: string): string =>
  `${settings.apiBaseUrl}/stickers/file/${stickerId}`;

export function stickerToLink({ id, width, height, emojis, packId, mime }: Sticker): StickerLink {
  return { id, url: stickerFileUrl(id), width, height, ...(emojis && { emojis }), packId, mime };
}

export function gifStickerToLink({ id, gifUrl, previewUrl, width, height }: GifResult): StickerLink {
  return { id: `gifs:${id}`, url: gifUrl ?? previewUrl, width, height };
}
