import { beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { setAppStateForTest } from '@/platform/app-state.node';
import { callsOf, mockResults, recordedCalls } from '../../tests/helpers/push-module-mock';
import { setCallEventHandlers } from './call-events';
import { emitServerEvent } from './server-events';

vi.mock('./native-push-module', () => import('../../tests/helpers/push-module-mock'));

let isInBackgroundMode = false;
vi.mock('./realtime', () => ({ isBackgroundConnection: () => isInBackgroundMode }));

const onIncoming = vi.fn();
setCallEventHandlers({ onIncoming });

function ring(id: string) {
  const call = { id, conversationId: 'c', media: 'VIDEO' as const };
  emitServerEvent('call.incoming', {
    call,
    caller: { id: 'a', displayName: '', username: null, avatarUrl: null },
    expiresAt: '',
  });
}

beforeEach(() => {
  recordedCalls.length = 0;
  onIncoming.mockClear();
  mockResults.presentIncomingCall = true;
});

const inForeground = { appState: 'active', isScreenOn: true, isBackgroundConnection: false } as const;

test.each([
  ['in the app', 'in the foreground', inForeground],
  ['on the phone’s own call screen', 'in the background', { ...inForeground, appState: 'background' }],
  ['on the phone’s own call screen', 'behind a dark screen', { ...inForeground, isScreenOn: false }],
  [
    'on the phone’s own call screen',
    'still using a background connection',
    { ...inForeground, isBackgroundConnection: true },
  ],
] as const)(
  'a call rings only %s while the app is %s',
  (ringingPlace, _, { appState, isScreenOn, isBackgroundConnection }) => {
    setAppStateForTest(appState);
    mockResults.isScreenOn = isScreenOn;
    isInBackgroundMode = isBackgroundConnection;
    ring('1');
    const ringsInApp = ringingPlace === 'in the app';
    expect(onIncoming).toHaveBeenCalledTimes(ringsInApp ? 1 : 0);
    expect(callsOf('presentIncomingCall')).toHaveLength(ringsInApp ? 0 : 1);
  },
);

test('a call that the phone does not show rings in the app, and none rings behind the decoy PIN', () => {
  setAppStateForTest('background');
  mockResults.presentIncomingCall = false;
  ring('1');
  expect(onIncoming).toHaveBeenCalledTimes(1);
  recordedCalls.length = 0;
  setDecoyMode(true);
  ring('2');
  setDecoyMode(false);
  expect(onIncoming).toHaveBeenCalledTimes(1);
  expect(callsOf('presentIncomingCall')).toEqual([]);
});

test('the phone’s own call screen closes when the call is over, and stays open if it was answered there', () => {
  setAppStateForTest('background');
  isInBackgroundMode = false;
  ring('2');
  const [[presentedCall]] = callsOf('presentIncomingCall') as [[{ callerName: string; expiresAt: string }]];
  expect(presentedCall.callerName).toBe('Неизвестный');
  expect(Date.parse(presentedCall.expiresAt) - Date.now()).toBeGreaterThan(40_000);
  emitServerEvent('call.accepted', { callId: '2' });
  expect(callsOf('cancelIncomingCall')).toEqual([]);
  emitServerEvent('call.ended', { callId: '2' });
  emitServerEvent('call.ended', { callId: '2' });
  expect(callsOf('cancelIncomingCall')).toEqual([['2']]);
});
