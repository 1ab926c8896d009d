import { useState } from 'react';
import type { SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { Space, SpaceVisibilityChange } from '@/model/types/spaces';
import {
  getHiddenSpaceIds,
  listDraftChanges,
  NONE_LEFT_TEXT,
  removeSentSwitches,
  type ToggledSwitches,
  toggleSwitch,
} from './visibility-changes';

export interface SpaceVisibilityDraft {
  /** Pass this to `clearSent` once the changes have been applied. */
  toggled: ToggledSwitches;
  changes: SpaceVisibilityChange[];
  changedDeviceIds: string[];
  hiddenFor(deviceId: string): Set<string>;
  isHidden(deviceId: string, spaceId: string): boolean;
  /** Returns the reason if the change is refused. */
  setVisible(deviceId: string, spaceId: string, visible: boolean): string | undefined;
  clearSent(sent: ToggledSwitches): void;
  reset(): void;
}

/**
 * Manages visibility changes that have not been sent yet. Stores only the toggled switches, so that changes
 * made by another device in the meantime are not undone.
 */
export function useSpaceVisibilityDraft(
  overview: SpaceVisibilityOverview | null,
  spaces: Space[],
): SpaceVisibilityDraft {
  const [toggled, setToggled] = useState<ToggledSwitches>({});
  const devices = overview?.devices ?? [];
  const listedIds = spaces.map(({ id }) => id);
  const changes = listDraftChanges(devices, toggled, listedIds);
  const findDevice = (deviceId: string) => devices.find(({ id }) => id === deviceId);

  const hiddenFor = (deviceId: string) => {
    const device = findDevice(deviceId);
    return device ? getHiddenSpaceIds(device, toggled) : new Set<string>();
  };
  return {
    toggled,
    changes,
    changedDeviceIds: changes.map(({ deviceId }) => deviceId),
    hiddenFor,
    isHidden: (deviceId, spaceId) => hiddenFor(deviceId).has(spaceId),
    setVisible(deviceId, spaceId, visible) {
      const device = findDevice(deviceId);
      if (!device) return undefined;
      const next = toggleSwitch(device, toggled, listedIds, spaceId, visible);
      if (!next) return NONE_LEFT_TEXT;
      setToggled(next);
      return undefined;
    },
    clearSent: (sent) => setToggled((current) => removeSentSwitches(current, sent)),
    reset: () => setToggled({}),
  };
}
