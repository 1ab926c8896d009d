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

const KINDS_BY_PRIORITY = ['car', 'headset', 'other'];

const getPriority = ({ kind = 'other' }: BluetoothAudioDevice) => KINDS_BY_PRIORITY.indexOf(kind);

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
  previous: KnownOutputs,
  report: AudioRouteReport,
  call: RoutedCall,
): NextOutput | null {
  const { available, bluetooth, selected, selectedId } = report;
  const isNew = (route: AudioRoute) => available.includes(route) && !previous.available.includes(route);
  const isRemoved = (route: AudioRoute) => !available.includes(route) && previous.available.includes(route);
  const hasDevice = (devices: BluetoothAudioDevice[], id: string) =>
    devices.some((device) => device.id === id);

  /** Bluetooth is available, but its devices are not known. */
  const isBluetoothUnnamed = bluetooth.length === 0 && available.includes('BLUETOOTH');

  const usableDevices = bluetooth.filter(isUsable);
  const newDevice = usableDevices
    .filter(({ id }) => !hasDevice(previous.bluetooth, id))
    .sort((a, b) => getPriority(a) - getPriority(b))[0];
  const isNewDeviceInUse = selected === 'BLUETOOTH' && selectedId === newDevice?.id;
  if (newDevice && !isNewDeviceInUse) return { deviceId: newDevice.id };
  if (isNew('WIRED_HEADSET') && selected !== 'WIRED_HEADSET') return { route: 'WIRED_HEADSET' };
  if (isBluetoothUnnamed && isNew('BLUETOOTH') && selected !== 'BLUETOOTH') return { route: 'BLUETOOTH' };

  const { audioRoute, selectedBluetoothId, videoEnabled } = call;
  const isDeviceLost =
    audioRoute === 'BLUETOOTH' &&
    hasDevice(previous.bluetooth, selectedBluetoothId) &&
    !hasDevice(bluetooth, selectedBluetoothId);
  const isRouteLost = (audioRoute === 'BLUETOOTH' || audioRoute === 'WIRED_HEADSET') && isRemoved(audioRoute);
  if (!isDeviceLost && !isRouteLost) return null;
  const otherDevice = usableDevices.find(({ id }) => id !== selectedBluetoothId);
  if (otherDevice) return { deviceId: otherDevice.id };
  if (available.includes('WIRED_HEADSET')) return { route: 'WIRED_HEADSET' };
  if (isBluetoothUnnamed && audioRoute !== 'BLUETOOTH') return { route: 'BLUETOOTH' };
  return { route: videoEnabled ? 'SPEAKER' : 'EARPIECE' };
}
