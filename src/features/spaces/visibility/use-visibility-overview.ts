import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { getSpaceVisibility, type SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { SpaceVisibilityChange } from '@/model/types/spaces';
import { onSpaceVisibilityChanged } from '@/session/realtime-events';
import { onChannelEvent } from '@/session/server-events';
import { useSpacesStore } from '@/store/spaces-store';
import { createDevLogger } from '@/tools/dev-logger';
import { createFreshAnswers } from '@/tools/fresh-answers';
import { isHiddenSpacesRevealed } from '../space-visibility';

const log = createDevLogger('space-visibility');

/** Which device shows which space, as the server last told; null before that. */
export function useVisibilityOverview() {
  const [overview, setOverview] = useState<SpaceVisibilityOverview | null>(null);
  const [isRevealed, setRevealed] = useState(isHiddenSpacesRevealed);
  const [answers] = useState(createFreshAnswers);

  const reload = useCallback(async () => {
    try {
      await answers.ask(getSpaceVisibility, (loaded) => {
        setOverview(loaded);
        setRevealed(loaded.revealed);
      });
    } catch (error) {
      log('overview not loaded', { error }); // the former one stays
    }
  }, [answers]);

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
    reload,
    /** What the server has just confirmed holds until it is asked again. */
    setRevealed(isNow: boolean) {
      answers.outdate();
      setRevealed(isNow);
    },
    apply(changes: SpaceVisibilityChange[]) {
      const hidden = new Map(changes.map((change) => [change.deviceId, change.hiddenSpaceIds]));
      answers.outdate();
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
