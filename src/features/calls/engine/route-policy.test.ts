import { expect, test } from 'vitest';
import type { BluetoothAudioDevice } from '@/model/types/calls';
import { type AudioRouteReport, chooseOutput, NO_OUTPUTS, toAudioRouteState } from './route-policy';

const device = (id: string, kind?: string): BluetoothAudioDevice => ({ id, name: id, kind });
const CAR = device('car', 'car');
const HEADSET = device('headset', 'headset');
const WATCH = device('watch', 'watch');
const PLAIN = device('plain');

/** A phone with nothing connected, unless overridden. */
const report = (change: Partial<AudioRouteReport> = {}): AudioRouteReport => ({
  available: ['EARPIECE', 'SPEAKER'],
  selected: 'EARPIECE',
  isSelectionConfirmed: true,
  bluetooth: [],
  selectedId: '',
  ...change,
});
const bluetooth = (...devices: BluetoothAudioDevice[]) =>
  report({ available: ['EARPIECE', 'SPEAKER', 'BLUETOOTH'], bluetooth: devices });
const wired = report({ available: ['EARPIECE', 'SPEAKER', 'WIRED_HEADSET'] });
const plainBluetooth = report({ available: ['EARPIECE', 'SPEAKER', 'BLUETOOTH'] });
const on = (id: string) => ({ selected: 'BLUETOOTH', selectedId: id }) as const;
const unknown = { isSelectionConfirmed: false };

test.each<[string, AudioRouteReport | null, AudioRouteReport, string | null, { videoEnabled?: boolean }?]>([
  ['a call starts with nothing connected', null, report(), null],
  ['… with a headset and a car', null, bluetooth(HEADSET, CAR), 'car'],
  ['… with a generic device and a headset', null, bluetooth(PLAIN, HEADSET), 'headset'],
  ['… with a watch', null, bluetooth(WATCH), null],
  [
    '… with a headset that the phone has already chosen',
    null,
    { ...bluetooth(HEADSET), ...on('headset') },
    null,
  ],
  ['… with a wired headset', null, wired, 'WIRED_HEADSET'],
  [
    '… with a wired headset that the phone has already chosen',
    null,
    { ...wired, selected: 'WIRED_HEADSET' },
    null,
  ],
  ['… with unnamed Bluetooth', null, plainBluetooth, 'BLUETOOTH'],
  [
    'a car connects after the headset',
    bluetooth(HEADSET),
    { ...bluetooth(HEADSET, CAR), ...on('headset') },
    'car',
  ],
  ['nothing changes', bluetooth(HEADSET), { ...bluetooth(HEADSET), ...on('headset') }, null],
  [
    'the device in use disconnects while others are connected',
    bluetooth(CAR, HEADSET, PLAIN),
    { ...bluetooth(WATCH, PLAIN, HEADSET), ...on('car') },
    'plain',
  ],
  ['the wired headset is unplugged', wired, report(unknown), 'EARPIECE', { videoEnabled: false }],
  ['… in a video call', wired, report(unknown), 'SPEAKER', { videoEnabled: true }],
  ['… and the phone has already chosen', wired, report({ selected: 'SPEAKER' }), null],
  [
    '… while unnamed Bluetooth is connected',
    report({ available: ['WIRED_HEADSET', 'BLUETOOTH'] }),
    report({ available: ['BLUETOOTH'], ...unknown }),
    'BLUETOOTH',
  ],
  [
    'Bluetooth is switched off while a wired headset is connected',
    report({ available: ['WIRED_HEADSET', 'BLUETOOTH'] }),
    report({ available: ['WIRED_HEADSET'], ...unknown }),
    'WIRED_HEADSET',
    { audioRoute: 'BLUETOOTH' } as object,
  ],
])('%s', (_name, previous, current, expected, call) => {
  const callState = {
    audioRoute: previous?.available.includes('WIRED_HEADSET')
      ? ('WIRED_HEADSET' as const)
      : ('EARPIECE' as const),
    videoEnabled: false,
    ...call,
    ...toAudioRouteState(current),
  };
  const next = chooseOutput(previous ?? NO_OUTPUTS, current, callState);
  expect(next && ('deviceId' in next ? next.deviceId : next.route)).toBe(expected);
});

test('a report without routes still offers the earpiece and the speaker', () => {
  expect(toAudioRouteState(report({ available: [], ...unknown }))).toEqual({
    availableAudioRoutes: ['EARPIECE', 'SPEAKER'],
    bluetoothDevices: [],
    selectedBluetoothId: '',
  });
});
