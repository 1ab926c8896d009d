import { useEffect } from 'react';
import { getSpaceVisibility } from '@/api/space-visibility-api';
import type { SpaceVisibilityChange } from '@/model/types/spaces';
import { onSpaceVisibilityChanged } from '@/session/realtime-events';
import { onChannelEvent } from '@/session/server-events';
import { useSpacesStore } from '@/store/spaces-store';
import { combineCleanups } from '@/tools/listeners';
import { usePageQuery } from '@/ui/use-page-query';
import { isHiddenSpacesRevealed } from '../space-visibility';

/** Returns which device shows which space, as last reported by the server. */
export function useVisibilityOverview() {
  const { value: overview = null, reload, change } = usePageQuery('visibility', getSpaceVisibility);
  const { value: areSpacesLoaded = false, loadError: spacesLoadError } = usePageQuery('spaces', async () => {
    if (!(await useSpacesStore.getState().refresh())) throw new Error('the server does not respond');
    return true;
  });
  useEffect(() => {
    return combineCleanups(
      onSpaceVisibilityChanged(() => void reload()),
      onChannelEvent('connected', () => void reload()), // changes are not received while offline
    );
  }, [reload]);

  return {
    overview,
    areSpacesLoaded,
    spacesLoadError,
    isRevealed: overview?.revealed ?? isHiddenSpacesRevealed(),
    reload,
    /** Shows what the server has just confirmed, until the next reload. */
    setRevealed: (revealed: boolean) => change((current) => ({ ...current, revealed })),
    apply(changes: SpaceVisibilityChange[]) {
      const hiddenIdsByDevice = new Map(
        changes.map(({ deviceId, hiddenSpaceIds }) => [deviceId, hiddenSpaceIds]),
      );
      change((current) => ({
        ...current,
        devices: current.devices.map((device) => ({
          ...device,
          hiddenSpaceIds: hiddenIdsByDevice.get(device.id) ?? device.hiddenSpaceIds,
        })),
      }));
    },
  };
}
