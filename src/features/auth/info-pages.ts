import { openInAppBrowser } from '@/platform/links';
import { settings } from '@/settings';

export type InfoPage = 'privacy.html' | 'terms.html' | 'faq.html' | 'miniapp-terms.html';

/** A page of the information site. */
export function openInfoPage(page: InfoPage) {
  openInAppBrowser(`${settings.infoSite}/${page}`).catch(() => {}); // a device without a browser
}
