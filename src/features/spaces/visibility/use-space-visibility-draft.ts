import { useState } from 'react';
import type { SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { Space, SpaceVisibilityChange } from '@/model/types/spaces';
import {
  draftChanges,
  hiddenWith,
  NONE_LEFT_TEXT,
  type TurnedSwitches,
  turnSwitch,
  withoutSent,
} from './draft-rules';

export interface SpaceVisibilityDraft {
  /** Pass this to `settle` once the changes have been applied. */
  turned: TurnedSwitches;
  changes: SpaceVisibilityChange[];
  changedDeviceIds: string[];
  hiddenFor(deviceId: string): Set<string>;
  isHidden(deviceId: string, spaceId: string): boolean;
  /** Returns the reason if the change is refused. */
  setVisible(deviceId: string, spaceId: string, visible: boolean): string | undefined;
  settle(sent: TurnedSwitches): void;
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
  const [turned, setTurned] = useState<TurnedSwitches>({});
  const devices = overview?.devices ?? [];
  const listedIds = spaces.map(({ id }) => id);
  const changes = draftChanges(devices, turned, listedIds);
  const find = (deviceId: string) => devices.find(({ id }) => id === deviceId);

  const hiddenFor = (deviceId: string) => {
    const device = find(deviceId);
    return device ? hiddenWith(device, turned) : new Set<string>();
  };
  return {
    turned,
    changes,
    changedDeviceIds: changes.map(({ deviceId }) => deviceId),
    hiddenFor,
    isHidden: (deviceId, spaceId) => hiddenFor(deviceId).has(spaceId),
    setVisible(deviceId, spaceId, visible) {
      const device = find(deviceId);
      if (!device) return undefined;
      const next = turnSwitch(device, turned, listedIds, spaceId, visible);
      if (!next) return NONE_LEFT_TEXT;
      setTurned(next);
      return undefined;
    },
    settle: (sent) => setTurned((now) => withoutSent(now, sent)),
    reset: () => setTurned({}),
  };
}
