import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import type { LocalCallRecord } from '@/model/types/calls';
import { setOnlineForTest } from '@/platform/network.node';
import { drawer } from '@/platform/notifications.node';
import { connections, devices, FakeStream, FakeTrack } from '@/platform/webrtc.node';
import { emitChannelEvent, emitServerEvent } from '@/session/server-events';
import { useAppAlertStore } from '@/store/alert-store';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { setFinishedCallListener } from '../finished-call';
import * as engine from './call-engine';

/** Server responses by event; a function may delay its response. */
const responses: Record<string, unknown> = {};
let isServerReachable = true;
let registration: Promise<void> | undefined;
const sent: [event: string, payload: { callId: string } & Record<string, unknown>][] = [];

vi.mock('@/session/realtime', async (original) => ({
  ...(await original<object>()),
  async emitCall(event: string, payload: never, timeoutMs = 10_000) {
    sent.push([event, payload]);
    const response = responses[event];
    return typeof response === 'function' ? response(timeoutMs) : (response ?? null);
  },
  emitCallSilent: (event: string, payload: never) => void sent.push([event, payload]),
  ensureSocketConnected: async () => true,
}));

vi.mock('@/crypto/device-registration', () => ({ ensureDeviceIdentified: async () => registration }));

/** The reconnecting sound fails in all tests: calls must be restored all the same. */
vi.mock('@/platform/audio-player', () => ({
  createAudioPlayer() {
    throw new Error('no player');
  },
}));

const ICE = { iceServers: [], iceTransportPolicy: 'all' };
/** The latest incoming call. Some responses refer to it as the call that the server already has. */
let otherCallId: string = randomUUID();
const BORIS = { id: 'boris', name: 'Борис', avatarUri: null };

const callState = useCallStore.getState;
const connection = () => connections.at(-1)!;
/** Events sent since the previous `takeSent`, without their payloads. */
const takeSent = () => sent.splice(0).map(([event]) => event);
const emitForCall = (event: string, fields: object = {}) =>
  emitServerEvent(event, { callId: callState().callId, ...fields });
const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const countOpenTracks = () => devices.tracks.filter(({ readyState }) => readyState === 'live').length;

/** Closes all alerts and returns them. */
function takeAlerts() {
  const { queue, shift } = useAppAlertStore.getState();
  for (const _ of queue) shift();
  return queue;
}

let finishedCalls: LocalCallRecord[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(responses, {
    'call.invite': () => ({
      ok: true,
      call: { createdAt: new Date().toISOString() },
      ringTimeoutMs: 30_000,
      iceServers: ICE,
    }),
    'call.accept': { ok: true, iceServers: ICE },
    'call.cancel': { ok: true },
    'call.hangup': { ok: true },
    'call.decline': { ok: true },
    'call.state': { ok: true },
  });
  isServerReachable = true;
  vi.stubGlobal('fetch', async () => {
    if (!isServerReachable) throw new TypeError('Network request failed');
    return Response.json({ ok: false, reason: 'BUSY' });
  });
  finishedCalls = [];
  setFinishedCallListener((record) => finishedCalls.push(record));
});

afterEach(() => {
  engine.forceEndCall();
  expect(countOpenTracks()).toBe(0);
  setDecoyMode(false);
  devices.reset();
  sent.length = 0;
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function ring(media = 'AUDIO', id: string = randomUUID()) {
  otherCallId = id;
  emitServerEvent('call.incoming', {
    call: { id, conversationId: 'chat', callerId: 'boris', media, createdAt: new Date().toISOString() },
    caller: { id: 'boris', displayName: 'Борис' },
    expiresAt: new Date(Date.now() + 30_000).toISOString(),
  });
}

async function placeCall(media: 'AUDIO' | 'VIDEO' = 'AUDIO') {
  await engine.startCall('chat', BORIS, media);
  emitForCall('call.ringing');
}

async function connectCall(media: 'AUDIO' | 'VIDEO' = 'AUDIO') {
  await placeCall(media);
  emitForCall('call.accepted');
  await advance(0);
  emitForCall('call.sdp', { type: 'answer', sdp: 'remote answer' });
  await advance(0);
  connection().changeIceState('connected');
  await advance(0);
}

test('an outgoing call rings, connects and is hung up', async () => {
  await placeCall();
  expect(callState()).toMatchObject({ phase: 'outgoing', direction: 'outgoing', peer: BORIS });
  engine.toggleMicrophone();
  takeSent();

  emitForCall('call.accepted');
  await advance(0);
  emitForCall('call.ringing'); // late, from a second device
  expect(callState().phase).toBe('connecting');
  expect(takeSent()).toEqual(['call.sdp']); // the offer

  emitForCall('call.sdp', { type: 'answer', sdp: 'remote answer' });
  await advance(0);
  connection().changeIceState('connected');
  expect(callState().phase).toBe('active');
  expect(sent.find(([event]) => event === 'call.media_update')?.[1]).toMatchObject({
    audioEnabled: false,
    videoEnabled: false,
  });
  takeSent();

  await advance(65_000);
  engine.hangUp();
  expect(takeSent()).toEqual(['call.hangup']);
  expect(callState()).toMatchObject({ phase: 'ended', endReason: 'HANGUP', localStream: null });
  expect(finishedCalls).toMatchObject([
    { peerUserId: 'boris', isOutgoing: true, outcome: 'COMPLETED', durationSeconds: 65 },
  ]);
});

test('a call placed right after signing in waits until the device is registered', async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  registration = promise;
  void placeCall();
  await advance(5000);
  expect(takeSent()).toEqual([]);
  resolve();
  await advance(0);
  expect(takeSent()).toEqual(['call.invite']);
});

test('no call is placed while offline or during another call', async () => {
  setOnlineForTest(false);
  await engine.startCall('chat', BORIS, 'AUDIO');
  await engine.dialPhoneNumber('+79990000000', 'AUDIO');
  setOnlineForTest(true);
  expect(takeAlerts().map(({ title }) => title)).toEqual(['Не удалось позвонить', 'Не удалось позвонить']);
  expect([callState().phase, takeSent(), finishedCalls]).toEqual(['idle', [], []]);

  await connectCall();
  takeSent();
  for (const startAnotherCall of [
    () => engine.startCall('chat', BORIS, 'AUDIO'),
    () => engine.startCall('other', { ...BORIS, id: 'vera' }, 'VIDEO'),
    () => engine.dialPhoneNumber('+79990000000', 'AUDIO'),
  ]) {
    callState().set({ minimized: true });
    await startAnotherCall();
    expect(callState()).toMatchObject({ phase: 'active', conversationId: 'chat', minimized: false });
  }
  expect(takeSent()).toEqual([]);
});

test('playback stops when a call comes in', () => {
  useAudioPlaybackStore.getState().startSession({
    attachmentId: 'song',
    uri: 'file:///song',
    title: 'Песня',
    subtitle: '',
    artworkUrl: null,
    isVoice: false,
  });
  ring();
  expect(useAudioPlaybackStore.getState().session).toBeNull();
});

test('an incoming call shows a notification while the desktop shell hides the window', async () => {
  let isHidden = false;
  vi.stubGlobal('window', { kestrupDesktop: { isWindowHidden: () => isHidden } });
  ring();
  await advance(0);
  expect(drawer.size).toBe(0);
  engine.forceEndCall();
  isHidden = true;
  ring();
  await advance(0);
  expect([...drawer.values()]).toMatchObject([{ title: 'Борис' }]);
});

test('an incoming call can be answered, also by calling back from the same chat', async () => {
  ring('VIDEO');
  expect(callState()).toMatchObject({ phase: 'incoming', media: 'VIDEO', peer: BORIS });
  const { callId } = callState();
  ring('AUDIO');
  expect(callState().media).toBe('VIDEO');
  await engine.startCall('another chat', BORIS, 'AUDIO');
  expect(callState().phase).toBe('incoming');

  await engine.startCall('chat', BORIS, 'AUDIO');
  expect(takeSent()).toEqual(['call.accept']);
  emitForCall('call.sdp', { type: 'offer', sdp: 'remote offer' });
  await advance(0);
  expect(sent.at(-1)).toMatchObject(['call.sdp', { type: 'answer' }]);
  connection().changeIceState('connected');
  expect(callState().phase).toBe('active');
  emitForCall('call.ended', { reason: 'HANGUP' });
  expect(finishedCalls).toMatchObject([{ callId, isOutgoing: false, outcome: 'COMPLETED' }]);
});

test.each([
  [{ ok: false, error: 'BUSY' }, 'BUSY'],
  [{ ok: false, error: 'UNREACHABLE' }, 'UNREACHABLE'],
  [{ ok: false, error: 'GLARE' }, 'FAILED'],
  [{ ok: true }, 'FAILED'],
])('the invite response %j ends the call as %s', async (response, reason) => {
  responses['call.invite'] = response;
  await engine.startCall('chat', BORIS, 'AUDIO');
  expect(callState()).toMatchObject({ phase: 'ended', endReason: reason });
  expect(finishedCalls).toMatchObject([{ outcome: reason, durationSeconds: null }]);
});

test('no call is placed over a dead connection, even if the browser has not noticed', async () => {
  isServerReachable = false;
  await engine.startCall('chat', BORIS, 'AUDIO');
  const dialling = engine.dialPhoneNumber('+79990000000', 'AUDIO');
  await advance(1000); // the request is repeated once
  await dialling;
  expect(takeSent()).toEqual([]); // an invite would ring after the reconnect
  expect(takeAlerts().map(({ title }) => title)).toEqual(['Не удалось позвонить', 'Не удалось позвонить']);
  expect([callState().phase, finishedCalls]).toEqual(['idle', []]);
});

test('unconfirmed invites are cancelled, unconfirmed declines resent, and declined calls stay silent', async () => {
  responses['call.invite'] = null;
  await engine.startCall('chat', BORIS, 'AUDIO');
  expect(takeSent()).toEqual(['call.invite', 'call.cancel']);
  takeAlerts();
  ring();
  responses['call.decline'] = null;
  engine.declineCall();
  await advance(0);
  expect(takeSent()).toEqual(['call.decline', 'call.decline']);
  ring('AUDIO', otherCallId); // the server repeats the event on the next connection
  expect(callState().phase).toBe('ended');
});

test('a user who is in a call on another device gets an alert, and nothing is added to the call log', async () => {
  responses['call.invite'] = { ok: false, error: 'IN_CALL' };
  await engine.startCall('chat', BORIS, 'AUDIO');
  expect(takeAlerts().map(({ message }) => message)).toEqual(['Вы уже разговариваете на другом устройстве']);
  expect([callState().phase, finishedCalls]).toEqual(['idle', []]);
});

test('a call left behind by a closed page does not block a new one', async () => {
  const inviteResponse = responses['call.invite'];
  responses['call.invite'] = () => {
    responses['call.invite'] = inviteResponse;
    return { ok: false, error: 'IN_CALL', existingCallId: otherCallId };
  };
  await placeCall();
  expect(sent[1]).toEqual(['call.hangup', { callId: otherCallId }]);
  expect(callState().phase).toBe('outgoing');
});

test('an answer that the server does not confirm also ends the call for the caller', async () => {
  responses['call.accept'] = null;
  ring();
  await engine.acceptCall();
  expect(callState().endReason).toBe('FAILED');
  expect(sent.splice(0)).toMatchObject([
    ['call.accept', {}],
    ['call.state', { state: 'FAILED' }],
  ]);
});

test('a call without a microphone fails or is declined, with an alert', async () => {
  devices.refused = 'microphone';
  await engine.startCall('chat', BORIS, 'AUDIO');
  expect(callState().endReason).toBe('FAILED');
  expect(takeSent()).toEqual([]);
  ring();
  await engine.acceptCall();
  expect(callState().endReason).toBe('DECLINED');
  expect(takeSent()).toEqual(['call.decline']);
  devices.beforeCapture = () =>
    Promise.reject(new DOMException('Requested device not found', 'NotFoundError'));
  await engine.startCall('chat', BORIS, 'AUDIO');
  expect(takeAlerts().map(({ title }) => title)).toEqual([
    'Нет доступа к микрофону',
    'Нет доступа к микрофону',
    'Микрофон не найден',
  ]);
});

test('a call that ends during any async step does not affect the next call', async () => {
  const steps = ['microphone', 'call.invite', 'call.accept'];
  for (const step of steps) {
    const isOutgoing = step !== 'call.accept';
    let proceed = () => {};
    const wait = () => new Promise<void>((resolve) => (proceed = resolve));
    const response = responses[step];
    if (step === 'microphone') devices.beforeCapture = wait;
    else responses[step] = () => wait().then(() => (typeof response === 'function' ? response() : response));

    if (!isOutgoing) ring();
    const pending = isOutgoing ? engine.startCall('chat', BORIS, 'AUDIO') : engine.acceptCall();
    await advance(0);
    engine.hangUp();
    takeSent();
    ring(); // must not be mistaken for the previous call
    proceed();
    await pending;
    expect(takeSent(), step).toEqual([]);
    expect(callState().phase).toBe('incoming');
    expect(countOpenTracks(), step).toBe(0);
    expect(finishedCalls.splice(0)).toHaveLength(1);
    engine.forceEndCall();
    devices.reset();
    responses[step] = response;
  }
});

test('two users who call each other end up in the one call that the server keeps', async () => {
  responses['call.invite'] = { ok: false, error: 'GLARE', existingCallId: otherCallId };
  await engine.startCall('chat', BORIS, 'AUDIO');
  expect(sent.at(-1)).toEqual(['call.accept', { callId: otherCallId }]);
  expect(callState()).toMatchObject({
    callId: otherCallId,
    direction: 'incoming',
    peer: BORIS,
    phase: 'connecting',
  });
  expect(countOpenTracks()).toBe(1);
  engine.hangUp();
  expect(finishedCalls).toMatchObject([{ callId: otherCallId, isOutgoing: false }]);
});

test('a call rings until its deadline, and has 30 seconds to connect once answered', async () => {
  await placeCall();
  await advance(32_900);
  expect(callState().phase).toBe('outgoing');
  await advance(200);
  expect(callState().endReason).toBe('MISSED');

  await placeCall();
  await advance(32_000);
  emitForCall('call.accepted');
  await advance(29_000);
  expect(callState().phase).toBe('connecting');
  takeSent();
  await advance(1100);
  expect(callState().endReason).toBe('FAILED');
  expect(takeSent()).toEqual(['call.state']);

  ring();
  await advance(32_100);
  expect(callState().endReason).toBe('MISSED');
});

test('both sides are shown as connected again after each lost connection', async () => {
  await connectCall();
  const { connectedAt } = callState();
  for (let loss = 0; loss < 2; loss += 1) {
    takeSent();
    connection().changeIceState('failed');
    await advance(100);
    expect(callState().phase).toBe('reconnecting');
    emitForCall('call.sdp', { type: 'answer', sdp: 'remote answer' });
    await advance(100);
    connection().changeIceState('connected');
    expect(callState()).toMatchObject({ phase: 'active', connectedAt });
    expect(sent.filter(([event]) => event === 'call.state').map(([, { state }]) => state)).toEqual([
      'RECONNECTING',
      'CONNECTED',
    ]);
  }
  emitForCall('call.status_changed', { status: 'RECONNECTING' });
  expect(callState().phase).toBe('reconnecting');
  emitForCall('call.status_changed', { status: 'CONNECTED' });
  expect(callState().phase).toBe('active');
});

test('after a reconnect, the call catches up on missed events and announces its state again', async () => {
  const reconnectWith = async (status: string, endReason: string | null = null) => {
    const { callId: id, conversationId } = callState();
    vi.stubGlobal('fetch', async () => Response.json({ call: { id, conversationId, status, endReason } }));
    emitChannelEvent('connected', undefined);
    await advance(0);
  };
  await placeCall();
  await reconnectWith('RINGING');
  expect(callState().phase).toBe('outgoing');
  await reconnectWith('ACCEPTED');
  expect(callState().phase).toBe('connecting');
  emitForCall('call.sdp', { type: 'answer', sdp: 'remote answer' });
  await advance(0);
  connection().changeIceState('connected');
  emitForCall('call.status_changed', { status: 'RECONNECTING' });
  takeSent();
  await reconnectWith('CONNECTED');
  expect(callState().phase).toBe('active');
  expect(takeSent()).toEqual(['call.state', 'call.media_update']); // the other side may have missed them
  await reconnectWith('ENDED', 'HANGUP');
  expect(callState()).toMatchObject({ phase: 'ended', endReason: 'HANGUP' });
});

test('muting while disconnected is announced after reconnecting', async () => {
  await connectCall();
  connection().changeIceState('failed');
  engine.toggleMicrophone();
  await advance(0);
  takeSent();
  connection().changeIceState('connected');
  expect(takeSent()).toContain('call.media_update');
});

test('a hang-up lost on a dead socket is sent again after ten seconds', async () => {
  await connectCall();
  responses['call.hangup'] = (timeoutMs: number) =>
    new Promise((resolve) => setTimeout(resolve, timeoutMs, null));
  takeSent();
  engine.hangUp();
  await advance(10_000);
  expect(takeSent()).toEqual(['call.hangup', 'call.hangup']);
});

test('a call that starts ringing after it has ended is cancelled', async () => {
  await placeCall();
  const { callId } = callState();
  engine.hangUp();
  takeSent();
  emitServerEvent('call.ringing', { callId });
  expect(takeSent()).toEqual(['call.cancel']);
});

test('switching to the decoy chats hangs up an active call, but does not decline a ringing one', async () => {
  await connectCall();
  takeSent();
  setDecoyMode(true);
  expect(takeSent()).toEqual(['call.hangup']);
  expect(callState().phase).toBe('idle');

  ring();
  expect(callState().phase).toBe('idle');
  await engine.startCall('decoy-1', BORIS, 'AUDIO');
  expect(callState().endReason).toBe('UNREACHABLE');
  expect(takeSent()).toEqual([]);

  setDecoyMode(false);
  ring();
  setDecoyMode(true);
  expect(callState().phase).toBe('idle');
  expect(takeSent()).toEqual([]);
});

test('a number without a user is busy', async () => {
  await engine.dialPhoneNumber('+7 (912) 345-67-89', 'VIDEO');
  expect(callState()).toMatchObject({
    phase: 'outgoing',
    callId: null,
    peer: { name: '+7 (912) 345-67-89' },
  });
  await advance(2500);
  expect(callState().endReason).toBe('BUSY');
  callState().reset();

  await engine.dialPhoneNumber('+7 (912) 345-67-89', 'VIDEO');
  engine.hangUp();
  expect(callState().phase).toBe('idle');
  await engine.dialPhoneNumber('+7 (912) 345-67-89', 'VIDEO');
  await placeCall(); // must not end with the number's busy signal
  await advance(3000);
  expect(callState().phase).toBe('outgoing');
  expect(finishedCalls).toEqual([]);
});

test('the camera can be switched on and off during a call, and is released while off', async () => {
  await connectCall();
  takeSent();
  await Promise.all([engine.toggleCamera(), engine.flipCamera()]);
  expect(callState()).toMatchObject({ videoEnabled: true, audioRoute: 'SPEAKER' });
  expect(callState().backCameraTrackId).toBe(callState().localStream?.getVideoTracks()[0]?.id);
  expect(takeSent()).toEqual(['call.sdp', 'call.media_update']);
  expect(countOpenTracks()).toBe(2);

  await engine.toggleCamera();
  expect(callState().videoEnabled).toBe(false);
  expect(countOpenTracks()).toBe(1);

  devices.refused = 'camera';
  await engine.toggleCamera();
  expect(callState().videoEnabled).toBe(false);
  devices.refused = null;

  const switchingOn = engine.toggleCamera();
  engine.hangUp();
  await switchingOn;
  expect(countOpenTracks()).toBe(0);
});

test('a lost microphone is replaced, or shown as off if there is no other', async () => {
  await connectCall();
  const microphone = () => devices.tracks.at(-1)!;
  const isSent = () => connection().getSenders()[0]?.track === microphone();
  microphone().disconnect();
  await advance(0);
  expect([countOpenTracks(), isSent(), callState().micEnabled]).toEqual([1, true, true]);

  takeSent();
  devices.refused = 'microphone';
  microphone().disconnect();
  await advance(0);
  expect([takeSent(), callState().micEnabled]).toEqual([['call.media_update'], false]);
  devices.refused = null;
  engine.toggleMicrophone();
  await advance(0);
  expect([countOpenTracks(), isSent(), callState().micEnabled]).toEqual([1, true, true]);
});

test('a lost camera is shown as off, and the next tap opens another one', async () => {
  await connectCall('VIDEO');
  const camera = () => devices.tracks.findLast(({ kind }) => kind === 'video')!;
  const expectCameraOffUntilTapped = async () => {
    await advance(0);
    expect([takeSent(), countOpenTracks(), callState().videoEnabled]).toEqual([
      ['call.media_update'],
      1,
      false,
    ]);
    await engine.toggleCamera();
    const [, { track }] = connection().getSenders() as [unknown, { track: unknown }];
    expect([countOpenTracks(), track === camera(), callState().videoEnabled]).toEqual([2, true, true]);
    takeSent();
  };
  await engine.flipCamera(); // the new camera is watched too
  takeSent();
  camera().disconnect();
  await expectCameraOffUntilTapped();
  devices.beforeCapture = async () => {
    devices.beforeCapture = async () => {};
    throw new Error('the other camera does not open');
  };
  await engine.flipCamera();
  await expectCameraOffUntilTapped();

  devices.beforeCapture = () => Promise.reject(new Error('no camera opens'));
  // Switching the camera off must not open another one.
  await Promise.all([engine.flipCamera(), engine.toggleCamera()]);
  expect([countOpenTracks(), callState().videoEnabled]).toEqual([1, false]);
});

test('a video call without a camera continues with audio', async () => {
  devices.cameras = 0;
  await connectCall('VIDEO');
  expect(callState()).toMatchObject({ phase: 'active', videoEnabled: false, remoteVideoEnabled: true });
});

test('announced video that does not arrive is renegotiated twice', async () => {
  await connectCall();
  takeSent();
  const countOffers = () => takeSent().filter((event) => event === 'call.sdp').length;
  emitForCall('call.media_update', { audioEnabled: true, videoEnabled: true });
  for (const expected of [1, 1, 0, 0]) {
    await advance(4000);
    expect(countOffers()).toBe(expected);
    emitForCall('call.sdp', { type: 'answer', sdp: 'remote answer' });
    await advance(0);
  }
  emitForCall('call.media_update', { audioEnabled: true, videoEnabled: true });
  connection().receive(new FakeTrack('video'), new FakeStream());
  await advance(4000);
  expect(countOffers()).toBe(0);
});
