import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { setAppStateForTest } from '@/platform/app-state.node';
import { emitServerEvent } from '@/session/server-events';
import { useAuthStore } from '@/store/auth-store';
import { useCallStore } from '@/store/call-store';
import { callsOf, mockResults, recordedCalls } from '../../../../tests/helpers/push-module-mock';

const listeners: Record<string, (event: object) => void> = {};
const sent: [event: string, payload: object][] = [];
let serverCall: { status: string } | null = null;

vi.mock('@/session/native-push-module', () => import('../../../../tests/helpers/push-module-mock'));
vi.mock('@/session/realtime', async (original) => ({
  ...(await original<object>()),
  async emitCall(event: string, payload: object) {
    sent.push([event, payload]);
    return { ok: true, iceServers: { iceServers: [], iceTransportPolicy: 'all' } };
  },
  ensureSocketConnected: async () => true,
}));
vi.mock('@/api/calls-api', () => ({
  async getCall(id: string) {
    if (!serverCall) throw new Error('Not found');
    return { id, conversationId: 'chat', callerId: 'boris', media: 'AUDIO', createdAt: '', ...serverCall };
  },
}));

const nativeCall = (callId: string, fields: object = {}) => ({
  callId,
  conversationId: 'chat',
  callerId: 'boris',
  callerName: 'Борис',
  callerAvatarUrl: '',
  media: 'AUDIO',
  expiresAt: Date.now() + 30_000,
  ...fields,
});
const callState = useCallStore.getState;
const advance = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const ring = (id: string) =>
  emitServerEvent('call.incoming', {
    call: { id, conversationId: 'chat', media: 'AUDIO', createdAt: new Date().toISOString() },
    caller: { id: 'boris', displayName: 'Борис' },
    expiresAt: new Date(Date.now() + 30_000).toISOString(),
  });

let engine: typeof import('./call-engine');

beforeAll(async () => {
  vi.useFakeTimers();
  mockResults.addListener = (event: string, listener: (value: object) => void) => {
    listeners[event] = listener;
    return { remove() {} };
  };
  Object.assign(mockResults, {
    presentIncomingCall: true,
    isScreenOn: true,
    canUseFullScreenIntent: true,
    consumePendingCall: { call: nativeCall('at-night'), action: 'answer' },
  });
  serverCall = { status: 'RINGING' };
  engine = await import('./call-engine');
});

afterEach(() => {
  engine.forceEndCall();
  setAppStateForTest('active');
  sent.length = recordedCalls.length = 0;
});

test('a call answered before the app started is accepted once the session is restored', async () => {
  await advance(100);
  expect(sent).toEqual([]);
  useAuthStore.setState({ status: 'authenticated' });
  await advance();
  expect(sent).toEqual([['call.accept', { callId: 'at-night' }]]);
  expect(callState()).toMatchObject({ phase: 'connecting', peer: { name: 'Борис' } });
});

test('ringing moves to the native call screen and back', () => {
  ring('1');
  setAppStateForTest('background');
  expect(callsOf('presentIncomingCall')).toMatchObject([[{ callId: '1', callerName: 'Борис' }]]);
  expect(callsOf('setCallHandledInApp')).toEqual([['1'], [null]]);
  listeners.onScreenState!({ on: true, unlocked: false });
  recordedCalls.length = 0;
  setAppStateForTest('active'); // still locked
  expect(callsOf('startCallRingtone')).toEqual([]);
  listeners.onScreenState!({ on: true, unlocked: true });
  expect(callsOf('startCallRingtone')).toHaveLength(1);
  expect(callsOf('dismissIncomingCall')).toHaveLength(1);
  expect(callsOf('setCallHandledInApp')).toEqual([['1']]);

  recordedCalls.length = 0;
  mockResults.presentIncomingCall = false;
  listeners.onScreenState!({ on: false, unlocked: false });
  expect(callsOf('startCallRingtone')).toHaveLength(1);
  mockResults.presentIncomingCall = true;
  listeners.onScreenState!({ on: true, unlocked: true });
});

test('another call on the native call screen ends the current one only when it is answered', async () => {
  ring('1');
  await engine.acceptCall();
  sent.length = 0;
  for (const action of ['hangup', 'cancelled', 'decline']) listeners.onCallAction!({ callId: '2', action });
  await advance();
  expect(sent).toEqual([['call.decline', { callId: '2' }]]);
  serverCall = { status: 'ENDED' };
  listeners.onCallAction!({ callId: '2', action: 'answer' });
  await advance();
  expect(callState()).toMatchObject({ callId: '1', phase: 'connecting' });

  serverCall = { status: 'RINGING' };
  listeners.onCallAction!({ callId: '2', action: 'answer' });
  await advance();
  expect(sent.slice(1).map(([event]) => event)).toEqual(['call.cancel', 'call.accept']);
  expect(callState()).toMatchObject({ callId: '2', phase: 'connecting' });
  listeners.onCallAction!({ callId: '2', action: 'hangup' });
  expect(callState().phase).toBe('ended');
});

test('a call that comes in while the app is in the background can be declined on the native screen', async () => {
  setAppStateForTest('background');
  listeners.onIncomingCall!(nativeCall('3', { action: 'decline' }));
  await advance();
  expect(sent).toEqual([['call.decline', { callId: '3' }]]);
  expect(callState().endReason).toBe('DECLINED');
});

test('behind the decoy PIN the phone stops ringing, and the caller is not notified', async () => {
  setDecoyMode(true);
  expect(callsOf('dismissIncomingCall')).toHaveLength(1); // a call that the app does not know about
  listeners.onIncomingCall!(nativeCall('4', { action: 'decline' }));
  await advance();
  expect(callsOf('dismissIncomingCall')).toHaveLength(2);
  expect([sent, callState().phase]).toEqual([[], 'idle']);
  setDecoyMode(false);
});
