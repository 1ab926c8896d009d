import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { SharedLocation } from '@/model/contents/location';
import { getDeviceLocation, refineDeviceLocation, reverseGeocodeOnDevice } from '@/platform/location';
import type { DeviceFix } from '@/platform/location-types';
import { settings } from '@/settings';
import { appAlert } from '@/store/alert-store';
import type { MapPageMessage } from './map-messages';
import { DEFAULT_MAP_CENTER, type MapPoint, metresBetween } from './map-points';
import type { MapHandle } from './map-views';

const STREET_ZOOM = 16;
/** A point this close to the device counts as the device's location. */
const SAME_PLACE_METRES = 30;
/** A location is sent without its address if the device takes longer to look it up. */
const GEOCODE_TIMEOUT_MS = 3000;

const LOCATION_ERRORS = {
  denied: [
    'Нет доступа к геопозиции',
    'Разрешите доступ в настройках телефона, чтобы отправить своё местоположение. Точку можно выбрать на карте и так.',
  ],
  off: [
    'Геопозиция выключена',
    'Включите определение местоположения (GPS), чтобы отправить своё местоположение.',
  ],
  unavailable: ['Геопозиция недоступна', 'Обновите приложение, чтобы отправлять своё местоположение.'],
} as const;

/** Manages the device's location, the point under the pin, and the map. */
export function useLocationPicker(onSend: (location: SharedLocation) => void) {
  const map = useRef<MapHandle>(null);
  const isClosed = useRef(false);
  const [mapState, setMapState] = useState<'loading' | 'ready' | 'error'>(
    settings.mapsKey ? 'loading' : 'error',
  );
  const [fix, setFix] = useState<DeviceFix | null>(null);
  const [isLocating, setLocating] = useState(true);
  /** Centre of the map; null while the map is at its initial position. */
  const [center, setCenter] = useState<MapPoint | null>(null);
  const [isSending, setSending] = useState(false);

  const moveMapTo = (point: MapPoint) => {
    setCenter(point);
    map.current?.setCenter(point, STREET_ZOOM);
  };
  const applyFix = (newFix: DeviceFix) => {
    setFix(newFix);
    map.current?.showDeviceLocation(newFix.point);
  };

  async function locate() {
    setLocating(true);
    const result = await getDeviceLocation();
    if (isClosed.current) return;
    setLocating(false);
    if (result.status !== 'ok') {
      const [title, text] = LOCATION_ERRORS[result.status];
      return appAlert(title, text);
    }
    applyFix(result);
    moveMapTo(result.point);
    const refinedFix = await refineDeviceLocation();
    if (refinedFix && !isClosed.current) applyFix(refinedFix);
  }
  const locateOnMount = useEffectEvent(locate);
  useEffect(() => {
    isClosed.current = false;
    void locateOnMount();
    return () => {
      isClosed.current = true;
    };
  }, []);

  function onMapMessage(message: MapPageMessage) {
    if (message.type === 'center') return setCenter({ latitude: message.lat, longitude: message.lon });
    if (message.type === 'address') return; // the device looks it up when a location is sent
    setMapState(message.type);
    if (message.type === 'error') return;
    // Applies what was set before the map was ready, or before it reloaded.
    if (fix) map.current?.showDeviceLocation(fix.point);
    if (center) map.current?.setCenter(center, STREET_ZOOM);
  }

  async function send({ latitude, longitude }: MapPoint) {
    setSending(true);
    const timeout = new Promise<null>((resolve) => setTimeout(resolve, GEOCODE_TIMEOUT_MS, null));
    const address = await Promise.race([reverseGeocodeOnDevice({ latitude, longitude }), timeout]);
    if (!isClosed.current) onSend({ latitude, longitude, ...(address && { address }) });
  }

  const pin = center ?? DEFAULT_MAP_CENTER;
  const isPinOnDevice = fix !== null && metresBetween(pin, fix.point) < SAME_PLACE_METRES;
  return {
    map,
    mapState,
    onMapMessage,
    fix,
    isLocating,
    /** Point under the pin, unless it is the device's own location. */
    pinLocation: mapState === 'ready' && !isPinOnDevice ? pin : null,
    showCurrentLocation: () => (fix ? moveMapTo(fix.point) : void locate()),
    isSending,
    send,
  };
}
