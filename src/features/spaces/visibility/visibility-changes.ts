import type { SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { SpaceVisibilityChange } from '@/model/types/spaces';

export const NONE_LEFT_TEXT = 'На каждом устройстве должно остаться хотя бы одно пространство';

/** By device id, the spaces whose switch was toggled there, and whether each should be visible. */
export type ToggledSwitches = Readonly<Record<string, Readonly<Record<string, boolean>>>>;

type Devices = SpaceVisibilityOverview['devices'];
type Device = Devices[number];

/** Returns the spaces that a device hides once the toggled switches are applied. */
export function getHiddenSpaceIds(device: Device, toggled: ToggledSwitches): Set<string> {
  const hiddenIds = new Set(device.hiddenSpaceIds);
  for (const [spaceId, isVisible] of Object.entries(toggled[device.id] ?? {})) {
    if (isVisible) hiddenIds.delete(spaceId);
    else hiddenIds.add(spaceId);
  }
  return hiddenIds;
}

/** Returns the updated switches, or null if the device would be left without any space. */
export function toggleSwitch(
  device: Device,
  toggled: ToggledSwitches,
  listedIds: string[],
  spaceId: string,
  isVisible: boolean,
): ToggledSwitches | null {
  const { [spaceId]: _, ...others } = toggled[device.id] ?? {};
  const wasVisible = !device.hiddenSpaceIds.includes(spaceId);
  const switches = isVisible === wasVisible ? others : { ...others, [spaceId]: isVisible };
  const newToggled = { ...toggled, [device.id]: switches };
  const hiddenIds = getHiddenSpaceIds(device, newToggled);
  const hasVisibleSpace = device.hasOtherVisibleSpaces || listedIds.some((id) => !hiddenIds.has(id));
  return hasVisibleSpace ? newToggled : null;
}

/** Returns the complete hidden sets of the devices that differ from the server's state. */
export function listDraftChanges(
  devices: Devices,
  toggled: ToggledSwitches,
  listedIds: string[],
): SpaceVisibilityChange[] {
  return devices.flatMap((device) => {
    const hiddenIds = getHiddenSpaceIds(device, toggled);
    const hiddenSpaceIds = listedIds.filter((id) => hiddenIds.has(id)).sort();
    const isChanged = listedIds.some((id) => hiddenIds.has(id) !== device.hiddenSpaceIds.includes(id));
    return isChanged ? [{ deviceId: device.id, hiddenSpaceIds }] : [];
  });
}

/** Returns the switches without those that were sent. One that was toggled again since is kept. */
export function removeSentSwitches(toggled: ToggledSwitches, sent: ToggledSwitches): ToggledSwitches {
  return Object.fromEntries(
    Object.entries(toggled).map(([deviceId, switches]) => [
      deviceId,
      Object.fromEntries(
        Object.entries(switches).filter(([spaceId, isVisible]) => sent[deviceId]?.[spaceId] !== isVisible),
      ),
    ]),
  );
}
