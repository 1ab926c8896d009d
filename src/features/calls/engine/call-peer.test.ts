import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connections, FakeStream, FakeTrack } from '@/platform/webrtc.node';
import { CallPeerConnection, type PeerConnectionCallbacks } from './call-peer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Creates one side of a call, with a log of its callbacks and the fake connection under it. */
function createSide(side: 'caller' | 'callee') {
  const events: string[] = [];
  const callbacks: PeerConnectionCallbacks = {
    onLocalCandidate: ({ candidate }) => events.push(`candidate ${candidate}`),
    onRemoteStream: () => events.push('stream'),
    onConnected: () => events.push('connected'),
    onReconnecting: () => events.push('reconnecting'),
    onRecovered: () => events.push('recovered'),
    onFailed: () => events.push('failed'),
    onNegotiationOffer: (sdp) => events.push(sdp),
  };
  const isPolite = side === 'callee';
  const peer = new CallPeerConnection({ iceServers: [], iceTransportPolicy: 'all' }, callbacks, isPolite);
  const takeEvents = () => events.splice(0);
  return { peer, connection: connections.at(-1)!, takeEvents };
}

/** Creates a caller whose offer has been answered. */
async function connectCaller() {
  const caller = createSide('caller');
  await caller.peer.createOffer();
  await caller.peer.acceptAnswer('answer');
  caller.connection.changeIceState('connected');
  return caller;
}

const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test('a connection that recovers within five seconds is not reported as lost', async () => {
  const { connection, takeEvents } = await connectCaller();
  connection.changeIceState('disconnected');
  await advance(4900);
  connection.changeIceState('connected');
  await advance(30_000);
  expect(takeEvents()).toEqual(['connected']);
});

test('a lost connection restarts ICE every ten seconds, and each recovery is reported', async () => {
  const { peer, connection, takeEvents } = await connectCaller();
  takeEvents();
  connection.changeIceState('disconnected');
  await advance(5000);
  expect(takeEvents()).toEqual(['reconnecting', 'offer 2 with a restart']);
  await advance(10_000);
  expect(takeEvents()).toEqual(['offer 3 with a restart']);
  await peer.acceptAnswer('answer');
  connection.changeIceState('connected');
  await advance(30_000);
  expect(takeEvents()).toEqual(['recovered']);

  connection.changeIceState('failed');
  await advance(0);
  expect(takeEvents()).toEqual(['reconnecting', 'offer 4 with a restart']);
  connection.changeIceState('completed');
  expect(takeEvents()).toEqual(['recovered']);
});

test('a connection is given up after a minute, however often it fails meanwhile', async () => {
  const { peer, connection, takeEvents } = await connectCaller();
  connection.changeIceState('failed');
  await advance(30_000);
  connection.changeIceState('failed');
  await advance(29_900);
  expect(takeEvents()).not.toContain('failed');
  await advance(200);
  expect(takeEvents()).toContain('failed');
  peer.close();
  await advance(60_000);
  expect(takeEvents()).toEqual([]);
});

test('the callee sends one offer of its own as soon as it is connected', async () => {
  const { peer, connection, takeEvents } = createSide('callee');
  await peer.acceptOffer('offer');
  connection.changeIceState('connected');
  connection.changeIceState('completed');
  await advance(1000);
  expect(takeEvents()).toEqual(['connected', 'offer 2']);
});

test('candidates wait for the description they belong to', async () => {
  const { peer, connection } = createSide('callee');
  const addedCandidates = () => connection.candidates.map(({ candidate }) => candidate);
  await peer.addRemoteCandidate({ candidate: 'a' });
  await peer.addRemoteCandidate({ candidate: 'b' });
  expect(addedCandidates()).toEqual([]);
  await peer.acceptOffer('offer');
  expect(addedCandidates()).toEqual(['a', 'b']);

  const order: string[] = [];
  const { setRemoteDescription, addIceCandidate } = connection;
  connection.setRemoteDescription = async (description) => {
    await advance(50);
    await setRemoteDescription.call(connection, description);
    order.push(description.sdp);
  };
  connection.addIceCandidate = async (candidate) => {
    await addIceCandidate.call(connection, candidate);
    order.push(candidate.candidate!);
  };
  await Promise.all([peer.acceptOffer('restart'), peer.addRemoteCandidate({ candidate: 'c' })]);
  expect(order).toEqual(['restart', 'c']);
});

test("when both sides offer at the same time, the caller's offer wins and the callee offers again", async () => {
  const caller = await connectCaller();
  const callee = createSide('callee');
  await callee.peer.acceptOffer('offer');
  caller.takeEvents();

  await Promise.all([caller.peer.renegotiate(), callee.peer.renegotiate()]);
  const [[offer], [otherOffer]] = [caller.takeEvents(), callee.takeEvents()];
  expect(await caller.peer.acceptOffer(otherOffer!)).toBeNull();
  const answer = await callee.peer.acceptOffer(offer!);
  await caller.peer.acceptAnswer(answer!);
  await callee.peer.acceptAnswer('too late'); // to the offer that was rolled back
  await advance(300);
  expect(callee.takeEvents()).toEqual(['offer 4']);
});

test('an unanswered offer is sent again after a lost connection, because it may have been lost too', async () => {
  const { peer, connection, takeEvents } = await connectCaller();
  connection.changeIceState('failed');
  await advance(0);
  connection.changeIceState('connected'); // one way only, until the offer is answered
  takeEvents();
  expect(await peer.acceptOffer('restart of the other side')).toBeNull();
  expect(takeEvents()).toEqual(['offer 2 with a restart']);
});

test('an offer that arrives while another is being created waits for it', async () => {
  const { peer, connection } = createSide('callee');
  await peer.acceptOffer('offer');
  const ownOffer = peer.renegotiate();
  const answer = peer.acceptOffer('offer of the caller');
  await Promise.all([ownOffer, answer]);
  expect(connection.remoteDescription?.sdp).toBe('offer of the caller');
  expect(connection.signalingState).toBe('stable');
});

test('the first offer includes all earlier tracks, and a track added after it waits for the answer', async () => {
  const { peer, connection, takeEvents } = createSide('caller');
  const addCamera = () =>
    peer.addTrackAndRenegotiate(new FakeTrack('video') as never, new FakeStream() as never);
  await addCamera();
  await peer.createOffer();
  await peer.acceptAnswer('answer');
  await advance(300);
  expect(takeEvents()).toEqual([]);

  await peer.createOffer();
  await addCamera();
  expect(connection.getSenders()).toHaveLength(2);
  await peer.acceptAnswer('answer');
  await advance(300);
  expect(takeEvents()).toEqual(['offer 3']);
});

test('the callee sends its tracks only once the first offer has arrived', async () => {
  const { peer, connection, takeEvents } = createSide('callee');
  const stream = new FakeStream([new FakeTrack('audio')]);
  peer.addLocalStream(stream as never);
  const camera = new FakeTrack('video');
  stream.addTrack(camera);
  await peer.addTrackAndRenegotiate(camera as never, stream as never);
  expect(connection.getSenders()).toEqual([]);
  await peer.acceptOffer('offer');
  expect(connection.getSenders().map(({ track }) => track?.kind)).toEqual(['audio', 'video']);
  await advance(300);
  expect(takeEvents()).toEqual([]);
});

test('an unanswered offer is repeated after ten seconds', async () => {
  const { peer, takeEvents } = await connectCaller();
  await peer.renegotiate();
  await advance(10_000);
  expect(takeEvents()).toEqual(['connected', 'offer 2', 'offer 3']);
  await peer.acceptAnswer('answer');
  await advance(30_000);
  expect(takeEvents()).toEqual([]);
});

test('a camera switched back on reuses its sender without a new offer', async () => {
  const { peer, connection, takeEvents } = await connectCaller();
  const [oldTrack, newTrack] = [new FakeTrack('video'), new FakeTrack('video')];
  const add = (track: FakeTrack) => peer.addTrackAndRenegotiate(track as never, new FakeStream() as never);
  await add(oldTrack);
  await peer.acceptAnswer('answer');
  expect(takeEvents()).toEqual(['connected', 'offer 2']);
  oldTrack.stop();
  await add(newTrack);
  expect(connection.getSenders().map(({ track }) => track)).toEqual([newTrack]);
  expect(takeEvents()).toEqual([]);
});

test('only a live, unmuted video track counts as remote video', () => {
  const { peer, connection, takeEvents } = createSide('caller');
  const [stream, video] = [new FakeStream(), new FakeTrack('video')];
  const hasVideoAfter = (change: Partial<FakeTrack>) => {
    Object.assign(video, change);
    return peer.hasRemoteVideo();
  };
  connection.receive(new FakeTrack('audio'), stream);
  expect(peer.hasRemoteVideo()).toBe(false);
  connection.receive(video, stream);
  expect(takeEvents()).toEqual(['stream', 'stream']);
  expect(hasVideoAfter({})).toBe(true);
  expect(hasVideoAfter({ muted: true })).toBe(false);
  expect(hasVideoAfter({ muted: false, readyState: 'ended' })).toBe(false);
});
