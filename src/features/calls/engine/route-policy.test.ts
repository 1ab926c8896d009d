import { expect, test } from 'vitest';
import type { BluetoothAudioDevice } from '@/model/types/calls';
import { type AudioRouteReport, chooseOutput, NO_OUTPUTS, shownOutputs } from './route-policy';

const device = (id: string, kind?: string): BluetoothAudioDevice => ({ id, name: id, kind });
const CAR = device('car', 'car');
const HEADSET = device('headset', 'headset');
const WATCH = device('watch', 'watch');
const PLAIN = device('plain');

/** A phone with nothing connected, unless overridden. */
const report = (change: Partial<AudioRouteReport> = {}): AudioRouteReport => ({
  available: ['EARPIECE', 'SPEAKER'],
  selected: 'EARPIECE',
  selectedIsReal: true,
  bluetooth: [],
  selectedId: '',
  ...change,
});
const bluetooth = (...devices: BluetoothAudioDevice[]) =>
  report({ available: ['EARPIECE', 'SPEAKER', 'BLUETOOTH'], bluetooth: devices });
const wired = report({ available: ['EARPIECE', 'SPEAKER', 'WIRED_HEADSET'] });
const plainBluetooth = report({ available: ['EARPIECE', 'SPEAKER', 'BLUETOOTH'] });
const on = (id: string) => ({ selected: 'BLUETOOTH', selectedId: id }) as const;
const unknown = { selectedIsReal: false };

test.each<[string, AudioRouteReport | null, AudioRouteReport, string | null, { videoEnabled?: boolean }?]>([
  ['a call begins with nothing connected', null, report(), null],
  ['… with a headset and a car', null, bluetooth(HEADSET, CAR), 'car'],
  ['… with a device of no kind and a headset', null, bluetooth(PLAIN, HEADSET), 'headset'],
  ['… with a watch', null, bluetooth(WATCH), null],
  ['… with the headset that the phone has chosen', null, { ...bluetooth(HEADSET), ...on('headset') }, null],
  ['… with a cable', null, wired, 'WIRED_HEADSET'],
  ['… with a cable that the phone has chosen', null, { ...wired, selected: 'WIRED_HEADSET' }, null],
  ['… with Bluetooth that has no names', null, plainBluetooth, 'BLUETOOTH'],
  [
    'a car comes after the headset',
    bluetooth(HEADSET),
    { ...bluetooth(HEADSET, CAR), ...on('headset') },
    'car',
  ],
  ['nothing changes', bluetooth(HEADSET), { ...bluetooth(HEADSET), ...on('headset') }, null],
  [
    'the device in use goes, and another is there',
    bluetooth(CAR, HEADSET, PLAIN),
    { ...bluetooth(WATCH, PLAIN, HEADSET), ...on('car') },
    'plain',
  ],
  ['the cable is pulled out', wired, report(unknown), 'EARPIECE', { videoEnabled: false }],
  ['… in a call with a picture', wired, report(unknown), 'SPEAKER', { videoEnabled: true }],
  ['… and the phone has chosen already', wired, report({ selected: 'SPEAKER' }), null],
  [
    '… and there is Bluetooth without names',
    report({ available: ['WIRED_HEADSET', 'BLUETOOTH'] }),
    report({ available: ['BLUETOOTH'], ...unknown }),
    'BLUETOOTH',
  ],
  [
    'Bluetooth is switched off while a cable is in',
    report({ available: ['WIRED_HEADSET', 'BLUETOOTH'] }),
    report({ available: ['WIRED_HEADSET'], ...unknown }),
    'WIRED_HEADSET',
    { audioRoute: 'BLUETOOTH' } as object,
  ],
])('%s', (_name, before, now, expected, call) => {
  const shown = {
    audioRoute: before?.available.includes('WIRED_HEADSET')
      ? ('WIRED_HEADSET' as const)
      : ('EARPIECE' as const),
    videoEnabled: false,
    ...call,
    ...shownOutputs(now),
  };
  const next = chooseOutput(before ?? NO_OUTPUTS, now, shown);
  expect(next && ('deviceId' in next ? next.deviceId : next.route)).toBe(expected);
});

test('a report without routes still offers the earpiece and the speaker', () => {
  expect(shownOutputs(report({ available: [], ...unknown }))).toEqual({
    availableAudioRoutes: ['EARPIECE', 'SPEAKER'],
    bluetoothDevices: [],
    selectedBluetoothId: '',
  });
});
