import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';
import { type MapPageOptions, yandexMapHtml } from '@/model/map-page';
import { MapFrame } from '@/platform/map-frame';
import type { MapFrameHandle } from '@/platform/map-frame-props';
import { settings } from '@/settings';
import { type MapPageMessage, parseYandexMapEvent } from './map-messages';
import type { MapPoint } from './map-points';
import { openMapLink, WIDGET_BASE_URL, yandexMapWidgetUrl } from './map-urls';

/** The service's own page with a marker. Needs no API key. */
export function YandexMapWidget({ point, background }: { point: MapPoint; background: string }) {
  return (
    <MapFrame
      url={yandexMapWidgetUrl(point)}
      background={background}
      homeUrl={WIDGET_BASE_URL}
      onLeave={openMapLink}
    />
  );
}

/** Calls have no effect until the map has sent "ready". */
export interface MapHandle {
  /** Keeps the current zoom if none is given. */
  setCenter(point: MapPoint, zoom?: number): void;
  /** Marks the device's location. */
  showDeviceLocation(point: MapPoint): void;
  /** The map replies with an "address" message. */
  geocode(point: MapPoint): void;
}

interface YandexMapViewProps {
  ref: Ref<MapHandle>;
  initialCenter: MapPoint;
  zoom?: number;
  dark: boolean;
  background: string;
  onEvent(message: MapPageMessage): void;
}

/** Load timeout: browsers do not report that a page in a frame failed to load. */
const LOAD_TIMEOUT_MS = 10_000;

const scriptUrl = `${settings.mapsServiceUrls.scriptBaseUrl}/2.1/?apikey=${encodeURIComponent(settings.mapsKey)}&lang=ru_RU`;

/** Interactive map. It reloads when the theme switches between light and dark, and sends "ready" again. */
export function YandexMapView(props: YandexMapViewProps) {
  const { ref, initialCenter, zoom = 16, dark, background, onEvent } = props;
  const currentOptions: MapPageOptions = { center: initialCenter, zoom, dark, background, marker: false };
  const [options, setOptions] = useState(currentOptions);
  if (options.dark !== dark) setOptions(currentOptions);

  const loadTimeout = useRef<ReturnType<typeof setTimeout>>(undefined);
  const reportTimeout = useEffectEvent(() => onEvent({ type: 'error' }));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the map reloads when its options change
  useEffect(() => {
    loadTimeout.current = setTimeout(() => reportTimeout(), LOAD_TIMEOUT_MS);
    return () => clearTimeout(loadTimeout.current);
  }, [options]);

  const frame = useRef<MapFrameHandle>(null);
  useImperativeHandle(ref, () => {
    const send = (type: string, { latitude, longitude }: MapPoint, details?: object) =>
      frame.current?.send(JSON.stringify({ type, lat: latitude, lon: longitude, ...details }));
    return {
      setCenter: (point, nextZoom) => send('center', point, { zoom: nextZoom }),
      showDeviceLocation: (point) => send('me', point),
      geocode: (point) => send('geocode', point),
    };
  });
  return (
    <MapFrame
      ref={frame}
      url={`${settings.mapPageUrl}#${encodeURIComponent(JSON.stringify(options))}`}
      html={yandexMapHtml(scriptUrl, options)}
      background={background}
      homeUrl={settings.mapPageUrl}
      onLeave={openMapLink}
      onMessage={(text) => {
        const message = parseYandexMapEvent(text);
        if (!message) return;
        clearTimeout(loadTimeout.current);
        onEvent(message);
      }}
      onError={() => onEvent({ type: 'error' })}
    />
  );
}
