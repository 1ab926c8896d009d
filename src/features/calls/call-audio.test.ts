import { afterEach, expect, test, vi } from 'vitest';
import { callSound } from '@/platform/call-sound.node';
import { changeAudioDevicesForTest, phoneState } from '@/platform/in-call-audio.node';
import {
  setBluetoothDevice,
  setRoute,
  startCallAudioSession,
  startRingback,
  stopCallAudioSession,
  stopRingback,
  subscribeRouteChanges,
  switchScreenPolicyToVideo,
} from './call-audio';
import type { AudioRouteReport } from './engine/route-policy';

/** The native module supports nothing until a test adds functions to it. */
const nativeModule = vi.hoisted(() => ({ addListener: () => ({ remove() {} }) }) as Record<string, unknown>);
vi.mock('@/session/native-push-module', () => ({ nativePushModule: nativeModule }));

afterEach(() => {
  stopCallAudioSession();
  for (const operation of Object.keys(nativeModule))
    if (operation !== 'addListener') delete nativeModule[operation];
});

test('without the native module, in-call-audio controls the sound', () => {
  startCallAudioSession('AUDIO');
  expect(phoneState).toMatchObject({
    isInCall: true,
    speaker: false,
    isProximitySensorOn: true,
    screenStaysOn: false,
  });
  startRingback('SPEAKER');
  expect([phoneState.speaker, callSound.ringback]).toEqual([true, true]);
  stopRingback();
  expect(callSound.ringback).toBe(false);
  setRoute('BLUETOOTH');
  expect(phoneState).toMatchObject({ speaker: false, headset: 'BLUETOOTH' });
  expect(setBluetoothDevice('car')).toBe(false);
  switchScreenPolicyToVideo();
  expect(phoneState).toMatchObject({ isProximitySensorOn: false, screenStaysOn: true });
});

function collectReports() {
  const reports: AudioRouteReport[] = [];
  return { reports, stop: subscribeRouteChanges((report) => reports.push(report)) };
}

test.each([
  ['["SPEAKER_PHONE","BLUETOOTH","HDMI"]', 'BLUETOOTH', ['SPEAKER', 'BLUETOOTH'], 'BLUETOOTH'],
  ['["EARPIECE"', 'NONE', [], 'EARPIECE'], // invalid JSON
])(
  'the devices %s with %s selected are reported as the routes %j with %s selected',
  (availableAudioDeviceList, selectedAudioDevice, available, selected) => {
    const { reports, stop } = collectReports();
    changeAudioDevicesForTest({ availableAudioDeviceList, selectedAudioDevice });
    stop();
    changeAudioDevicesForTest({ availableAudioDeviceList: '[]', selectedAudioDevice: '' });
    expect(reports).toEqual([
      { available, selected, isSelectionConfirmed: true, bluetooth: [], selectedId: '' },
    ]);
  },
);

test('the native module controls the sound and reports its devices immediately', () => {
  const car = { id: 'car', name: 'Машина', kind: 'car' };
  Object.assign(nativeModule, {
    setCallAudioRoute: () => true,
    startCallRingback: () => true,
    startCallAudioRouteWatch: () => true,
    getCallAudioRoutes: () => ({ available: ['SPEAKER', 'TV'], selected: 'TV', bluetooth: [car] }),
  });
  startRingback('SPEAKER');
  expect([callSound.ringback, phoneState.speaker]).toEqual([false, null]); // in-call-audio is not used
  expect(collectReports().reports).toEqual([
    {
      available: ['SPEAKER'],
      selected: 'EARPIECE',
      isSelectionConfirmed: false,
      bluetooth: [car],
      selectedId: '',
    },
  ]);
});
