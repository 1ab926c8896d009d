import { afterEach, expect, test } from 'vitest';
import { type CallState, useCallStore } from '@/store/call-store';
import {
  getEndScreenDuration,
  hasRemoteSwitchedCameraOff,
  isVideoLayout,
  selectedBluetoothDevice,
} from './call-selectors';
import { formatCallStatus, formatCallTime, formatMinimizedCall, getAvatarLetters } from './call-texts';
import { getCornerPosition, getNearestCorner } from './corners';

afterEach(() => useCallStore.getState().reset());

function setCallState(state: Partial<CallState>): CallState {
  useCallStore.getState().set(state);
  return useCallStore.getState();
}

const peer = { id: '1', name: 'Игорь Соколов', avatarUri: null };

test.each([
  [0, '00:00'],
  [65_999, '01:05'],
  [75 * 60_000 + 3000, '75:03'],
  [-400, '00:00'], // the clock ticked before the call was connected
])('%d ms after connecting, the call shows %s', (ms, text) => {
  expect(formatCallTime(1_000_000, 1_000_000 + ms)).toBe(text);
});

test.each([
  [{ phase: 'incoming', media: 'VIDEO' }, 'Входящий видеозвонок', null],
  [{ phase: 'active' }, 'Соединение…', null],
  [{ phase: 'ended', endReason: 'BUSY' }, 'Абонент занят', 2000],
  [{ phase: 'ended', endReason: 'FAILED' }, 'Не удалось соединить', 2000],
  [
    { phase: 'ended', endReason: 'FAILED', connectedAt: 1 },
    'Проблемы со связью, не удалось переподключиться. Попробуйте позвонить ещё раз',
    6000,
  ],
  [{ phase: 'ended', endReason: 'something new' }, 'Звонок завершён', 2000],
] as const)('the call %o shows "%s"', (state, text, durationMs) => {
  const callState = setCallState(state);
  expect(formatCallStatus(callState, 0)).toBe(text);
  expect(getEndScreenDuration(callState)).toBe(durationMs);
});

test('the bar of a minimised call shows the name and the duration', () => {
  expect(formatMinimizedCall(setCallState({ phase: 'outgoing', peer }), 0)).toBe(
    'Игорь Соколов · Соединение…',
  );
  expect(formatMinimizedCall(setCallState({ phase: 'active', connectedAt: 0 }), 61_000)).toBe(
    'Игорь Соколов · 01:01',
  );
  expect(formatMinimizedCall(setCallState({ peer: null }), 0)).toBe('Вернуться к звонку · 00:00');
});

test.each([
  [' игорь Соколов', 'ИГ'],
  ['', '?'],
  ['🙂я', '🙂Я'],
  ['🇷🇺яна', '🇷🇺Я'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(getAvatarLetters({ ...peer, name })).toBe(initials);
});

test('only an active call uses the video layout', () => {
  const withCamera = { media: 'VIDEO', videoEnabled: true } as const;
  expect(isVideoLayout(setCallState({ phase: 'outgoing', ...withCamera }))).toBe(false);
  expect(isVideoLayout(setCallState({ phase: 'active' }))).toBe(true);
  expect(isVideoLayout(setCallState({ phase: 'reconnecting' }))).toBe(false);
  expect(
    isVideoLayout(setCallState({ phase: 'active', videoEnabled: false, remoteVideoEnabled: true })),
  ).toBe(false);
});

test('only a camera that was on before is shown as switched off', () => {
  const neverOn = setCallState({
    phase: 'active',
    media: 'VIDEO',
    videoEnabled: true,
    remoteVideoEnabled: false,
  });
  expect(hasRemoteSwitchedCameraOff(neverOn)).toBe(false);
  expect(hasRemoteSwitchedCameraOff(setCallState({ remoteVideoWasOn: true }))).toBe(true);
  expect(hasRemoteSwitchedCameraOff(setCallState({ remoteVideoEnabled: true }))).toBe(false);
});

test('the first Bluetooth device is shown if the selected one is no longer connected', () => {
  const bluetoothDevices = [
    { id: 'car', name: 'Машина' },
    { id: 'ears', name: 'Наушники' },
  ];
  const findSelected = (selectedBluetoothId: string) =>
    selectedBluetoothDevice(setCallState({ audioRoute: 'BLUETOOTH', bluetoothDevices, selectedBluetoothId }))
      ?.id;
  expect([findSelected('ears'), findSelected('removed')]).toEqual(['ears', 'car']);
  expect(selectedBluetoothDevice(setCallState({ audioRoute: 'SPEAKER' }))).toBeNull();
});

test('a dropped tile moves to the nearest corner and stays within the margins', () => {
  const tile = { width: 104, height: 152 };
  const bounds = { width: 390, height: 844, top: 100, bottom: 120, side: 16 };
  const center = { x: 195 - 52, y: 422 - 76 };
  expect(getNearestCorner(center, tile, bounds)).toBe('bottom-right');
  expect(getNearestCorner({ x: center.x - 1, y: center.y - 1 }, tile, bounds)).toBe('top-left');
  expect(getCornerPosition('top-left', tile, bounds)).toEqual({ x: 16, y: 100 });
  expect(getCornerPosition('bottom-right', tile, bounds)).toEqual({ x: 270, y: 572 });
});
