import type { InfoPage } from '@/model/types/info-pages';
import { openInAppBrowser } from '@/platform/links';
import { settings } from '@/settings';

export function openInfoPage(page: InfoPage) {
  openInAppBrowser(`${settings.infoSite}/${page}`).catch(() => {}); // no browser on the device
}
