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
/** A point this close to the device is the device's own place. */
const NEAR_METRES = 30;
/** A place goes out without its address when the device takes longer to find it. */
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

/** The place of the device, the point under the pin, and the map between them. */
export function usePlacePicker(onSend: (location: SharedLocation) => void) {
  const map = useRef<MapHandle>(null);
  const isClosed = useRef(false);
  const [mapState, setMapState] = useState<'loading' | 'ready' | 'error'>(
    settings.mapsKey ? 'loading' : 'error',
  );
  const [fix, setFix] = useState<DeviceFix | null>(null);
  const [isLocating, setLocating] = useState(true);
  /** In the middle of the map. Null while the map stands where it began. */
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
    if (message.type === 'address') return; // the device finds it when a place is sent
    setMapState(message.type);
    if (message.type === 'error') return;
    // What was found before the map could hear of it, or before it started anew.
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
    /** Offered when it is another place than the device's own. */
    picked: mapState === 'ready' && !(fix && metresBetween(picked, fix.point) < NEAR_METRES) ? picked : null,
    showOwnPlace: () => (fix ? lookAt(fix.point) : void locate()),
    isSending,
    send,
  };
}
