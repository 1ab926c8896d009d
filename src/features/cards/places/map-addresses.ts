import { openAppLink, openUrl } from '@/platform/links';
import { settings } from '@/settings';
import type { MapPoint } from './map-points';

const MARKER = 'pm2rdm';

/** The service wants the longitude first. */
const longitudeFirst = ({ latitude, longitude }: MapPoint) => `${longitude},${latitude}`;

/** A picture with a marker, at most twice as large as it is shown, and as the service allows. */
export function staticMapUrl(point: MapPoint, width: number, height: number, zoom = 15): string {
  const scale = Math.min(2, 650 / width, 450 / height);
  const pixels = (side: number) => Math.max(1, Math.round(side * scale));
  const place = longitudeFirst(point);
  const size = `${pixels(width)},${pixels(height)}`;
  return `${settings.mapsServiceUrls.staticBaseUrl}/1.x/?ll=${place}&z=${zoom}&size=${size}&l=map&pt=${place},${MARKER}&lang=ru_RU`;
}

/** Pages of this address are the widget's own. */
export const WIDGET_HOME = `${settings.mapsServiceUrls.webBaseUrl}/map-widget/`;

export function yandexMapWidgetUrl(point: MapPoint, zoom = 16): string {
  const place = longitudeFirst(point);
  return `${WIDGET_HOME}v1/?ll=${place}&z=${zoom}&pt=${place},${MARKER}&l=map&lang=ru_RU`;
}

/** In the service's app, else on its site. */
export async function openInYandexMaps(point: MapPoint, route: boolean): Promise<void> {
  const { appLinkBase, webBaseUrl } = settings.mapsServiceUrls;
  const query = route
    ? `rtext=~${point.latitude},${point.longitude}&rtt=auto`
    : `pt=${longitudeFirst(point)}&z=16&l=map`;
  if (appLinkBase && (await openAppLink(`${appLinkBase}/?${query}`))) return;
  await openUrl(`${webBaseUrl}/maps/?${query}`).catch(() => {}); // a device without a browser
}

/** A link in a map's page. The page is a stranger's: it may not start whatever the device knows to open. */
export function openMapLink(url: string) {
  const { appLinkBase } = settings.mapsServiceUrls;
  const isAppLink = appLinkBase !== '' && url.startsWith(appLinkBase);
  if (isAppLink || /^(https?|tel|mailto):/i.test(url)) void openAppLink(url);
}
