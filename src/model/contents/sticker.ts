import { settings } from '@/settings';
import { parseUrl } from '@/tools/parse-url';
import { isAllowedGifLinkUrl, isHttps } from './gif-link';
import type { TaggedKind } from './kind';
import { asLabel, asNonEmptyText, asSize, omitUndefined, parseTagged } from './values';

export interface StickerLink {
  id: string;
  url: string;
  width: number;
  height: number;
  emojis?: string | null;
  packId?: string | null;
  mime?: string | null;
}

const TAG = ' STICKER1 ';

export const stickerKind: TaggedKind<StickerLink> = {
  tag: TAG,
  parse(text) {
    const value = parseStickerMessage(text);
    const [emoji] = value?.emojis ?? '';
    return value && { caption: emoji ? `${emoji} Стикер` : 'Стикер', value };
  },
  encode: encodeStickerMessage,
  can: { edit: false, quote: true, forward: true, copy: true },
};

export function encodeStickerMessage(sticker: StickerLink): string {
  const { id, url, width, height, emojis, packId, mime } = sticker;
  return (
    TAG +
    JSON.stringify({
      i: id,
      u: url,
      w: width,
      h: height,
      e: emojis || undefined,
      p: packId || undefined,
      m: mime || undefined,
    })
  );
}

export function parseStickerMessage(text: string | null | undefined): StickerLink | null {
  const sticker = parseTagged(text, TAG);
  const url = asNonEmptyText(sticker?.u);
  const size = asSize(sticker?.w, sticker?.h);
  if (!sticker || !url || !size) return null;
  const id = asNonEmptyText(sticker.i) ?? url;
  const isGif = id.startsWith('gifs:') && isHttps(url);
  if (!isGif && !isAllowedStickerUrl(url)) return null;
  return omitUndefined({
    id,
    url,
    ...size,
    emojis: asLabel(asNonEmptyText(sticker.e)),
    packId: asNonEmptyText(sticker.p),
    mime: asNonEmptyText(sticker.m),
  });
}

/** Stickers come from the GIF service, or from the sticker files of our own server. */
export const isAllowedStickerUrl = (text: string): boolean =>
  isAllowedGifLinkUrl(text) || isServerStickerUrl(text);

export function isServerStickerUrl(text: string): boolean {
  const url = parseUrl(text);
  const server = parseUrl(settings.apiBaseUrl);
  return (
    (url?.protocol === 'https:' || url?.protocol === 'http:') &&
    url.protocol === server?.protocol &&
    url.host === server.host &&
    url.pathname.includes('/stickers/file/')
  );
}
