import { expect, test } from 'vitest';
import type { BluetoothAudioDevice } from '@/model/types/calls';
import { type AudioRouteReport, chooseOutput, NO_OUTPUTS, toAudioRouteState } from './route-policy';

const device = (id: string, kind?: string): BluetoothAudioDevice => ({ id, name: id, kind });
const CAR = device('car', 'car');
const HEADSET = device('headset', 'headset');
const WATCH = device('watch', 'watch');
const GENERIC = device('generic');

/** Describes a phone with nothing connected, unless overridden. */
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
const unnamedBluetooth = report({ available: ['EARPIECE', 'SPEAKER', 'BLUETOOTH'] });
const playingOn = (id: string) => ({ selected: 'BLUETOOTH', selectedId: id }) as const;
const unconfirmed = { isSelectionConfirmed: false };

type TestCase = [
  event: string,
  /** Null if the sound should stay where it is. */
  expected: string | null,
  previous: AudioRouteReport | null,
  current: AudioRouteReport,
  call?: Partial<Parameters<typeof chooseOutput>[2]>,
];

test.each<TestCase>([
  ['a call starts with nothing connected', null, null, report()],
  ['a call starts with a headset and a car', 'car', null, bluetooth(HEADSET, CAR)],
  ['a call starts with a generic device and a headset', 'headset', null, bluetooth(GENERIC, HEADSET)],
  ['a call starts with a watch', null, null, bluetooth(WATCH)],
  [
    'a call starts with a headset that the phone has already chosen',
    null,
    null,
    { ...bluetooth(HEADSET), ...playingOn('headset') },
  ],
  ['a call starts with a wired headset', 'WIRED_HEADSET', null, wired],
  [
    'a call starts with a wired headset that the phone has already chosen',
    null,
    null,
    { ...wired, selected: 'WIRED_HEADSET' },
  ],
  ['a call starts with unnamed Bluetooth', 'BLUETOOTH', null, unnamedBluetooth],
  [
    'a car connects after the headset',
    'car',
    bluetooth(HEADSET),
    { ...bluetooth(HEADSET, CAR), ...playingOn('headset') },
  ],
  ['nothing changes', null, bluetooth(HEADSET), { ...bluetooth(HEADSET), ...playingOn('headset') }],
  [
    'the device in use disconnects while others are connected',
    'generic',
    bluetooth(CAR, HEADSET, GENERIC),
    { ...bluetooth(WATCH, GENERIC, HEADSET), ...playingOn('car') },
  ],
  ['the wired headset is unplugged', 'EARPIECE', wired, report(unconfirmed), { videoEnabled: false }],
  [
    'the wired headset is unplugged during a video call',
    'SPEAKER',
    wired,
    report(unconfirmed),
    { videoEnabled: true },
  ],
  [
    'the wired headset is unplugged and the phone has already chosen',
    null,
    wired,
    report({ selected: 'SPEAKER' }),
  ],
  [
    'the wired headset is unplugged while unnamed Bluetooth is connected',
    'BLUETOOTH',
    report({ available: ['WIRED_HEADSET', 'BLUETOOTH'] }),
    report({ available: ['BLUETOOTH'], ...unconfirmed }),
  ],
  [
    'Bluetooth is switched off while a wired headset is connected',
    'WIRED_HEADSET',
    report({ available: ['WIRED_HEADSET', 'BLUETOOTH'] }),
    report({ available: ['WIRED_HEADSET'], ...unconfirmed }),
    { audioRoute: 'BLUETOOTH' },
  ],
])('when %s, the new output is %s', (_, expected, previous, current, call) => {
  const hadWiredHeadset = previous?.available.includes('WIRED_HEADSET');
  const callState = {
    audioRoute: hadWiredHeadset ? ('WIRED_HEADSET' as const) : ('EARPIECE' as const),
    videoEnabled: false,
    ...call,
    ...toAudioRouteState(current),
  };
  const output = chooseOutput(previous ?? NO_OUTPUTS, current, callState);
  expect(output && ('deviceId' in output ? output.deviceId : output.route)).toBe(expected);
});

test('a report without routes still offers the earpiece and the speaker', () => {
  expect(toAudioRouteState(report({ available: [], ...unconfirmed }))).toEqual({
    availableAudioRoutes: ['EARPIECE', 'SPEAKER'],
    bluetoothDevices: [],
    selectedBluetoothId: '',
  });
});
