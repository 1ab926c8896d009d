import { hostKind } from '@/platform/device-info';
import { getDesktopShell } from '@/session/desktop-shell';
import { settings } from '@/settings';
import { APP_STORES, type AppStore } from './install-source';

export interface UpdateSource {
  name: string;
  /** Of the Material Design Icons set. */
  glyph: 'monitor' | 'google-play' | 'shopping' | 'android';
  /** Of the badge; the accent colour when absent. */
  color?: string;
  /** Where people fetch the new version themselves; absent where the app installs it. */
  page?: string;
}

interface Offer {
  storeSource: AppStore | null;
  rustoreUrl: string | null;
  desktopUrl: string | null;
}

/** Who has the new version; null for a browser, which has it with the next page. */
export function updateSource(offer: Offer, host: string = hostKind): UpdateSource | null {
  const { storeSource, rustoreUrl, desktopUrl } = offer;
  if (getDesktopShell()) return desktopUrl ? { name: 'Сайт Kestrup', glyph: 'monitor' } : null;
  if (host === 'web') return null;
  if (storeSource === 'play') return { glyph: 'google-play', ...APP_STORES.play };
  if (storeSource === 'rustore' || rustoreUrl) {
    const { name, page } = APP_STORES.rustore;
    return { name, glyph: 'shopping', page: rustoreUrl || page };
  }
  return {
    name: 'Android',
    glyph: 'android',
    color: '#3DDC84',
    page: `${settings.infoSite}/?download=android`,
  };
}
