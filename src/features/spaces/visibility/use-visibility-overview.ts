import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { getSpaceVisibility, type SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { SpaceVisibilityChange } from '@/model/types/spaces';
import { onSpaceVisibilityChanged } from '@/session/realtime-events';
import { onChannelEvent } from '@/session/server-events';
import { useSpacesStore } from '@/store/spaces-store';
import { createDevLogger } from '@/tools/dev-logger';
import { isHiddenSpacesRevealed } from '../space-visibility';

const log = createDevLogger('space-visibility');

/** Which device shows which space, as the server last told; null before that. */
export function useVisibilityOverview() {
  const [overview, setOverview] = useState<SpaceVisibilityOverview | null>(null);
  const [isRevealed, setRevealed] = useState(isHiddenSpacesRevealed);
  const requests = useRef({ asked: 0, shown: 0 });

  const reload = useCallback(async () => {
    requests.current.asked += 1;
    const asked = requests.current.asked;
    try {
      const loaded = await getSpaceVisibility();
      if (asked < requests.current.shown) return; // a later request was answered first
      requests.current.shown = asked;
      setOverview(loaded);
      setRevealed(loaded.revealed);
    } catch (error) {
      log('overview not loaded', { error }); // the former one stays
    }
  }, []);

  useFocusEffect(
    useCallback(() => {
      void useSpacesStore.getState().refresh();
      void reload();
    }, [reload]),
  );
  useEffect(() => {
    const stops = [
      onSpaceVisibilityChanged(() => void reload()),
      onChannelEvent('connected', () => void reload()), // without a connection the page heard of no change
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [reload]);

  return {
    overview,
    isRevealed,
    setRevealed,
    reload,
    /** Shows what the server has just confirmed, until it is asked again. */
    apply(changes: SpaceVisibilityChange[]) {
      const hidden = new Map(changes.map((change) => [change.deviceId, change.hiddenSpaceIds]));
      setOverview(
        (known) =>
          known && {
            ...known,
            devices: known.devices.map((device) => ({
              ...device,
              hiddenSpaceIds: hidden.get(device.id) ?? device.hiddenSpaceIds,
            })),
          },
      );
    },
  };
}
