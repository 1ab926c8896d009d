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
  /** What to hand to `settle` when it has come into force. */
  turned: TurnedSwitches;
  changes: SpaceVisibilityChange[];
  changedDeviceIds: string[];
  hiddenFor(deviceId: string): Set<string>;
  isHidden(deviceId: string, spaceId: string): boolean;
  /** Answers why not, when it is refused. */
  setVisible(deviceId: string, spaceId: string, visible: boolean): string | undefined;
  settle(sent: TurnedSwitches): void;
  reset(): void;
}

/**
 * Changes of visibility that were not sent yet. Only turned switches are kept, so that nothing is undone that another
 * device changes meanwhile.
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
