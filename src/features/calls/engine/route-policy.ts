import type { AudioRoute, BluetoothAudioDevice } from '@/model/types/calls';

export interface AudioRouteReport {
  available: AudioRoute[];
  selected: AudioRoute;
  /** Whether the phone really sends the sound there. */
  isSelectionConfirmed: boolean;
  bluetooth: BluetoothAudioDevice[];
  /** Id of the Bluetooth device in use, or empty. */
  selectedId: string;
}

interface RoutedCall {
  audioRoute: AudioRoute;
  selectedBluetoothId: string;
  videoEnabled: boolean;
}

/** A specific Bluetooth device, or whatever device is behind a route. */
type NextOutput = { deviceId: string } | { route: AudioRoute };

export type KnownOutputs = Pick<AudioRouteReport, 'available' | 'bluetooth'>;

/** The state before a call's first report, so that everything already connected counts as new. */
export const NO_OUTPUTS: KnownOutputs = { available: [], bluetooth: [] };

const KINDS = ['car', 'headset', 'other'];

const rankOf = ({ kind = 'other' }: BluetoothAudioDevice) => KINDS.indexOf(kind);

/** A watch is used only when the user selects it. */
const isUsable = ({ kind }: BluetoothAudioDevice) => kind !== 'watch';

/** Converts a report to the state of the call screen. */
export function toAudioRouteState({
  available,
  bluetooth,
  selected,
  selectedId,
  isSelectionConfirmed,
}: AudioRouteReport) {
  return {
    availableAudioRoutes: available.length > 0 ? available : (['EARPIECE', 'SPEAKER'] satisfies AudioRoute[]),
    bluetoothDevices: bluetooth,
    selectedBluetoothId: selected === 'BLUETOOTH' ? selectedId : '',
    ...(isSelectionConfirmed && { audioRoute: selected }),
  };
}

/**
 * Decides where a call's sound should go now that devices have come or gone, or returns null to leave it.
 * `call` already reflects the report.
 */
export function chooseOutput(
  before: KnownOutputs,
  report: AudioRouteReport,
  call: RoutedCall,
): NextOutput | null {
  const { available, bluetooth, selected, selectedId } = report;
  const isNew = (route: AudioRoute) => available.includes(route) && !before.available.includes(route);
  const isGone = (route: AudioRoute) => !available.includes(route) && before.available.includes(route);
  const includes = (devices: BluetoothAudioDevice[], id: string) =>
    devices.some((device) => device.id === id);

  const usable = bluetooth.filter(isUsable);
  const newcomer = usable
    .filter(({ id }) => !includes(before.bluetooth, id))
    .sort((a, b) => rankOf(a) - rankOf(b))[0];
  if (newcomer && !(selected === 'BLUETOOTH' && selectedId === newcomer.id)) return { deviceId: newcomer.id };
  if (isNew('WIRED_HEADSET') && selected !== 'WIRED_HEADSET') return { route: 'WIRED_HEADSET' };
  if (bluetooth.length === 0 && isNew('BLUETOOTH') && selected !== 'BLUETOOTH') return { route: 'BLUETOOTH' };

  const { audioRoute, selectedBluetoothId, videoEnabled } = call;
  const isLost =
    (audioRoute === 'BLUETOOTH' &&
      includes(before.bluetooth, selectedBluetoothId) &&
      !includes(bluetooth, selectedBluetoothId)) ||
    ((audioRoute === 'BLUETOOTH' || audioRoute === 'WIRED_HEADSET') && isGone(audioRoute));
  if (!isLost) return null;
  const other = usable.find(({ id }) => id !== selectedBluetoothId);
  if (other) return { deviceId: other.id };
  if (available.includes('WIRED_HEADSET')) return { route: 'WIRED_HEADSET' };
  if (bluetooth.length === 0 && available.includes('BLUETOOTH') && audioRoute !== 'BLUETOOTH') {
    return { route: 'BLUETOOTH' };
  }
  return { route: videoEnabled ? 'SPEAKER' : 'EARPIECE' };
}
