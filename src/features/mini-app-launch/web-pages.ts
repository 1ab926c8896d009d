import { openInfoPage } from '@/features/auth/info-pages';
import { openInAppBrowser } from '@/platform/links';
import { parseUrl } from '@/tools/parse-url';

const isWebAddress = (url: string) => /^https?:$/.test(parseUrl(url)?.protocol ?? '');

/**
 * Returns whether a mini app may be loaded from this URL. A page on the client's own origin could read
 * everything the client has stored, including the keys, however it is framed.
 */
export const isAllowedMiniAppUrl = (url: string): boolean =>
  isWebAddress(url) && new URL(url).origin !== globalThis.location?.origin;

/** Opens a page named by a bot. Other URL schemes could start programs on the device. */
export function openPage(url: string) {
  if (isWebAddress(url)) openInAppBrowser(url).catch(() => {}); // no browser on the device
}

export const openTerms = () => openInfoPage('miniapp-terms.html');
