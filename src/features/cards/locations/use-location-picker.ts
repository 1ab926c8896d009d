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
const NEAR_METRES = 30;
/** A location is sent without its address if the device takes longer to look it up. */
const ADDRESS_WAIT_MS = 3000;

const REFUSALS = {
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
  const [middle, setMiddle] = useState<MapPoint | null>(null);
  const [isSending, setSending] = useState(false);

  const lookAt = (point: MapPoint) => {
    setMiddle(point);
    map.current?.setCenter(point, STREET_ZOOM);
  };
  const showFix = (found: DeviceFix) => {
    setFix(found);
    map.current?.showMe(found.point);
  };

  async function locate() {
    setLocating(true);
    const found = await getDeviceLocation();
    if (isClosed.current) return;
    setLocating(false);
    if (found.status !== 'ok') {
      const [title, text] = REFUSALS[found.status];
      return appAlert(title, text);
    }
    showFix(found);
    lookAt(found.point);
    const closer = await refineDeviceLocation();
    if (closer && !isClosed.current) showFix(closer);
  }
  const locateAtFirst = useEffectEvent(locate);
  useEffect(() => {
    isClosed.current = false;
    void locateAtFirst();
    return () => {
      isClosed.current = true;
    };
  }, []);

  function hear(message: MapPageMessage) {
    if (message.type === 'center') return setMiddle({ latitude: message.lat, longitude: message.lon });
    if (message.type === 'address') return; // the device looks it up when a location is sent
    setMapState(message.type);
    if (message.type === 'error') return;
    // Applies what was set before the map was ready, or before it reloaded.
    if (fix) map.current?.showMe(fix.point);
    if (middle) map.current?.setCenter(middle, STREET_ZOOM);
  }

  async function send({ latitude, longitude }: MapPoint) {
    setSending(true);
    const tooLate = new Promise<null>((resolve) => setTimeout(resolve, ADDRESS_WAIT_MS, null));
    const address = await Promise.race([reverseGeocodeOnDevice({ latitude, longitude }), tooLate]);
    if (!isClosed.current) onSend({ latitude, longitude, ...(address && { address }) });
  }

  const picked = middle ?? DEFAULT_MAP_CENTER;
  return {
    map,
    mapState,
    hear,
    fix,
    isLocating,
    /** Point under the pin, unless it is the device's own location. */
    picked: mapState === 'ready' && !(fix && metresBetween(picked, fix.point) < NEAR_METRES) ? picked : null,
    showCurrentLocation: () => (fix ? lookAt(fix.point) : void locate()),
    isSending,
    send,
  };
}
