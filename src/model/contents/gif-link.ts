import { settings } from '@/settings';
import { parseUrl } from '@/tools/parse-url';
import type { TaggedKind } from './kind';
import { asLabel, asNonEmptyText, asSize, omitUndefined, parseTagged } from './values';

export interface GifLink {
  id: string;
  url: string;
  width: number;
  height: number;
  title?: string | null;
}

const TAG = ' GIFLINK1 ';

export const gifLinkKind: TaggedKind<GifLink> = {
  tag: TAG,
  parse(text) {
    const value = parseGifLinkMessage(text);
    return value && { caption: '🎞 GIF', value };
  },
  encode: encodeGifLinkMessage,
  can: { edit: false, quote: true, forward: true, copy: true },
};

export function encodeGifLinkMessage({ id, url, width, height, title }: GifLink): string {
  return TAG + JSON.stringify({ i: id, u: url, w: width, h: height, t: title || undefined });
}

export function parseGifLinkMessage(text: string | null | undefined): GifLink | null {
  const gif = parseTagged(text, TAG);
  const url = asNonEmptyText(gif?.u);
  const size = asSize(gif?.w, gif?.h);
  if (!gif || !url || !size || !isHttps(url)) return null;
  return omitUndefined({
    id: asNonEmptyText(gif.i) ?? url,
    url,
    ...size,
    title: asLabel(asNonEmptyText(gif.t)),
  });
}

export function isHttps(url: string): boolean {
  return /^https:\/\//i.test(url);
}

/** Checked by the sender before a GIF is sent as a link. */
export function isAllowedGifLinkUrl(text: string): boolean {
  const url = parseUrl(text);
  if (url?.protocol !== 'https:') return false;
  return settings.gifHosts.some((host) => url.hostname === host || url.hostname.endsWith(`.${host}`));
}
