import type { SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { SpaceVisibilityChange } from '@/model/types/spaces';

export const NONE_LEFT_TEXT = 'На каждом устройстве должно остаться хотя бы одно пространство';

/** Device id to the spaces whose switch was turned there, and whether each is to be visible. */
export type TurnedSwitches = Readonly<Record<string, Readonly<Record<string, boolean>>>>;

type Devices = SpaceVisibilityOverview['devices'];
type Device = Devices[number];

/** What the device hides once the turned switches are in force. */
export function hiddenWith(device: Device, turned: TurnedSwitches): Set<string> {
  const hidden = new Set(device.hiddenSpaceIds);
  for (const [spaceId, isVisible] of Object.entries(turned[device.id] ?? {})) {
    if (isVisible) hidden.delete(spaceId);
    else hidden.add(spaceId);
  }
  return hidden;
}

/** Null when the device would be left without any space. */
export function turnSwitch(
  device: Device,
  turned: TurnedSwitches,
  listedIds: string[],
  spaceId: string,
  isVisible: boolean,
): TurnedSwitches | null {
  const { [spaceId]: _, ...others } = turned[device.id] ?? {};
  const isAsStored = device.hiddenSpaceIds.includes(spaceId) !== isVisible;
  const next = { ...turned, [device.id]: isAsStored ? others : { ...others, [spaceId]: isVisible } };
  const hidden = hiddenWith(device, next);
  return device.hasOtherVisibleSpaces || listedIds.some((id) => !hidden.has(id)) ? next : null;
}

/** The whole hidden sets of the devices that differ from what the server has. */
export function draftChanges(
  devices: Devices,
  turned: TurnedSwitches,
  listedIds: string[],
): SpaceVisibilityChange[] {
  return devices.flatMap((device) => {
    const hidden = hiddenWith(device, turned);
    const hiddenSpaceIds = listedIds.filter((id) => hidden.has(id)).sort();
    const isChanged = listedIds.some((id) => hidden.has(id) !== device.hiddenSpaceIds.includes(id));
    return isChanged ? [{ deviceId: device.id, hiddenSpaceIds }] : [];
  });
}

/** Without the switches that were sent; one that was turned again since stays. */
export function withoutSent(turned: TurnedSwitches, sent: TurnedSwitches): TurnedSwitches {
  return Object.fromEntries(
    Object.entries(turned).map(([deviceId, switches]) => [
      deviceId,
      Object.fromEntries(
        Object.entries(switches).filter(([spaceId, isVisible]) => sent[deviceId]?.[spaceId] !== isVisible),
      ),
    ]),
  );
}
