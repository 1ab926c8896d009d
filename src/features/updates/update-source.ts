import { platformKind } from '@/platform/device-info';
import { getDesktopShell } from '@/session/desktop-shell';
import { settings } from '@/settings';
import { APP_STORES, type AppStore } from './install-source';

export interface UpdateSource {
  name: string;
  /** Of the Material Design Icons set. */
  glyph: 'monitor' | 'google-play' | 'shopping' | 'android';
  /** Colour of the badge; defaults to the accent colour. */
  color?: string;
  /** Page where users download the new version themselves; missing if the app installs it. */
  page?: string;
}

interface UpdateOffer {
  storeSource: AppStore | null;
  rustoreUrl: string | null;
  desktopUrl: string | null;
}

/** Returns where the new version is available, or null for a browser, which gets it by reloading. */
export function getUpdateSource(offer: UpdateOffer, platform: string = platformKind): UpdateSource | null {
  const { storeSource, rustoreUrl, desktopUrl } = offer;
  if (getDesktopShell()) return desktopUrl ? { name: 'Сайт Kestrup', glyph: 'monitor' } : null;
  if (platform === 'web') return null;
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
