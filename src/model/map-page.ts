/**
 * The interactive map, a separate page. Phones load its HTML with these options into a web view. Browsers
 * display it in a frame, from a URL whose response contains no options: the page reads them as JSON from the
 * part after "#". Page and app exchange JSON objects with a `type`.
 */
export interface MapPageOptions {
  center: { latitude: number; longitude: number };
  zoom: number;
  dark: boolean;
  /** Shows a marker in the centre. Without it the page reports the position of the centre. */
  marker: boolean;
  background: string;
}

/** `scriptUrl` is the script of the maps service, including the key. */
export function yandexMapHtml(scriptUrl: string, options?: MapPageOptions): string {
  return `<!doctype html>
<html lang="ru">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=1, user-scalable=no">
<style>
html, body, #map { width: 100%; height: 100%; margin: 0; padding: 0; overflow: hidden; background: var(--background) }
.dark [class*="ground-pane"] { filter: invert(1) hue-rotate(180deg) brightness(0.85) contrast(0.9) }
[class*="copyrights-pane"] { opacity: 0.6 }
</style>
<script>
const options = ${options ? toScriptValue(options) : 'JSON.parse(decodeURIComponent(location.hash.slice(1)))'};
document.documentElement.style.setProperty('--background', options.background);
document.documentElement.classList.toggle('dark', options.dark);
</script>
<script src="${scriptUrl.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"></script>
</head>
<body>
<div id="map"></div>
<script>
(${PAGE_FUNCTION})(options);
</script>
</body>
</html>
`;
}

/** Escapes "<", as a text could otherwise close the script element. */
function toScriptValue(value: unknown) {
  return JSON.stringify(value).replaceAll('<', '\\u003c');
}

/** Runs in the page. As it is sent as text, it cannot access anything outside itself. */
const PAGE_FUNCTION = `function (options) {
  const isValidPosition = (lat, lon) => Math.abs(lat) <= 90 && Math.abs(lon) <= 180;
  function send(message) {
    const text = JSON.stringify(message);
    if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(text);
    else if (window.parent !== window) window.parent.postMessage(text, '*');
  }
  if (!window.ymaps) return send({ type: 'error' });

  let map = null;
  let ownMarker = null;
  let latestLookup = 0;
  async function findAddress(lat, lon) {
    const lookup = ++latestLookup;
    let address = '';
    try {
      const result = await ymaps.geocode([lat, lon], { results: 1 });
      const place = result.geoObjects.get(0);
      if (place) address = place.getAddressLine();
    } catch {}
    if (lookup === latestLookup) send({ type: 'address', lat, lon, address });
  }
  window.__mapCommand = (text) => {
    let command = null;
    try {
      command = JSON.parse(text);
    } catch {}
    if (!map || !command || !isValidPosition(command.lat, command.lon)) return;
    const { type, lat, lon, zoom } = command;
    if (type === 'center') map.setCenter([lat, lon], zoom || map.getZoom(), { duration: 300 });
    if (type === 'geocode') findAddress(lat, lon);
    if (type !== 'me') return;
    if (ownMarker) return ownMarker.geometry.setCoordinates([lat, lon]);
    ownMarker = new ymaps.Placemark([lat, lon], {}, { preset: 'islands#geolocationIcon' });
    map.geoObjects.add(ownMarker);
  };
  window.addEventListener('message', ({ source, data }) => {
    if (source === window.parent && typeof data === 'string') window.__mapCommand(data);
  });

  ymaps.ready(() => {
    const { latitude, longitude } = options.center;
    const mapOptions = { suppressMapOpenBlock: true, yandexMapDisablePoiInteractivity: true };
    const newMap = new ymaps.Map('map', { center: [latitude, longitude], zoom: options.zoom, controls: [] }, mapOptions);
    if (options.marker) {
      newMap.geoObjects.add(new ymaps.Placemark([latitude, longitude], {}, { preset: 'islands#redDotIcon' }));
    } else {
      newMap.events.add('actionend', () => {
        const [lat, lon] = newMap.getCenter();
        send({ type: 'center', lat, lon });
      });
    }
    map = newMap;
    send({ type: 'ready' });
  }, () => send({ type: 'error' }));
}`;
