import { openInfoPage } from '@/features/auth/info-pages';
import { openInAppBrowser } from '@/platform/links';
import { parseUrl } from '@/tools/parse-url';

const isWebAddress = (url: string) => /^https?:$/.test(parseUrl(url)?.protocol ?? '');

/**
 * Whether a mini app may be shown from there. A page on the client's own address could read all that the client
 * has stored, the keys included, however it is framed.
 */
export const isMiniAppAddress = (url: string): boolean =>
  isWebAddress(url) && new URL(url).origin !== globalThis.location?.origin;

/** A page that a bot has named. Addresses of other kinds could start programs of the device. */
export function openPage(url: string) {
  if (isWebAddress(url)) openInAppBrowser(url).catch(() => {}); // a device without a browser
}

export const openTerms = () => openInfoPage('miniapp-terms.html');
