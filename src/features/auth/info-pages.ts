import type { InfoPage } from '@/model/types/info-pages';
import { openInAppBrowser } from '@/platform/links';
import { settings } from '@/settings';

/** A page of the information site. */
export function openInfoPage(page: InfoPage) {
  openInAppBrowser(`${settings.infoSite}/${page}`).catch(() => {}); // a device without a browser
}
