import { openAppLink, openUrl } from '@/platform/links';
import { settings } from '@/settings';
import type { MapPoint } from './map-points';

/** The service's name for a medium-sized red marker. */
const MARKER = 'pm2rdm';
/** The largest image that the service returns. */
const MAX_IMAGE_WIDTH = 650;
const MAX_IMAGE_HEIGHT = 450;

/** The service expects the longitude first. */
const longitudeFirst = ({ latitude, longitude }: MapPoint) => `${longitude},${latitude}`;

/**
 * Returns the URL of a map image with a marker, at up to twice the display size, within the service's limits.
 */
export function staticMapUrl(point: MapPoint, width: number, height: number, zoom = 15): string {
  const scale = Math.min(2, MAX_IMAGE_WIDTH / width, MAX_IMAGE_HEIGHT / height);
  const pixels = (side: number) => Math.max(1, Math.round(side * scale));
  const coordinates = longitudeFirst(point);
  const size = `${pixels(width)},${pixels(height)}`;
  return `${settings.mapsServiceUrls.staticBaseUrl}/1.x/?ll=${coordinates}&z=${zoom}&size=${size}&l=map&pt=${coordinates},${MARKER}&lang=ru_RU`;
}

/** Base URL of the widget's own pages. */
export const WIDGET_BASE_URL = `${settings.mapsServiceUrls.webBaseUrl}/map-widget/`;

export function yandexMapWidgetUrl(point: MapPoint, zoom = 16): string {
  const coordinates = longitudeFirst(point);
  return `${WIDGET_BASE_URL}v1/?ll=${coordinates}&z=${zoom}&pt=${coordinates},${MARKER}&l=map&lang=ru_RU`;
}

/** Opens the point, or a route to it, in the service's app if there is one, otherwise on its website. */
export async function openInYandexMaps(point: MapPoint, route: boolean): Promise<void> {
  const { appLinkBase, webBaseUrl } = settings.mapsServiceUrls;
  const query = route
    ? `rtext=~${point.latitude},${point.longitude}&rtt=auto`
    : `pt=${longitudeFirst(point)}&z=16&l=map`;
  if (appLinkBase && (await openAppLink(`${appLinkBase}/?${query}`))) return;
  await openUrl(`${webBaseUrl}/maps/?${query}`).catch(() => {}); // no browser on the device
}

/** Opens a link from a map page. The page is untrusted: only web, phone, mail and map app links open. */
export function openMapLink(url: string) {
  const { appLinkBase } = settings.mapsServiceUrls;
  const isAppLink = appLinkBase !== '' && url.startsWith(appLinkBase);
  if (isAppLink || /^(https?|tel|mailto):/i.test(url)) void openAppLink(url);
}
