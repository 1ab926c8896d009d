import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connections, FakeStream, FakeTrack } from '@/platform/webrtc.node';
import { CallPeerConnection, type PeerConnectionCallbacks } from './call-peer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** One side of a call, with a log of its callbacks and the fake connection under it. */
function connect(polite = false) {
  const told: string[] = [];
  const callbacks: PeerConnectionCallbacks = {
    onLocalCandidate: ({ candidate }) => told.push(`candidate ${candidate}`),
    onRemoteStream: () => told.push('stream'),
    onConnected: () => told.push('connected'),
    onReconnecting: () => told.push('reconnecting'),
    onRecovered: () => told.push('recovered'),
    onFailed: () => told.push('failed'),
    onNegotiationOffer: (sdp) => told.push(sdp),
  };
  const peer = new CallPeerConnection({ iceServers: [], iceTransportPolicy: 'all' }, callbacks, polite);
  const take = () => told.splice(0);
  return { peer, line: connections.at(-1)!, take };
}

/** A caller whose offer has been answered. */
async function connectCaller() {
  const caller = connect();
  await caller.peer.createOffer();
  await caller.peer.acceptAnswer('answer');
  caller.line.become('connected');
  return caller;
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test('a connection that recovers within five seconds is not reported as lost', async () => {
  const { line, take } = await connectCaller();
  line.become('disconnected');
  await pass(4900);
  line.become('connected');
  await pass(30_000);
  expect(take()).toEqual(['connected']);
});

test('a lost connection restarts ICE every ten seconds, and each recovery is reported', async () => {
  const { peer, line, take } = await connectCaller();
  take();
  line.become('disconnected');
  await pass(5000);
  expect(take()).toEqual(['reconnecting', 'offer 2 with a restart']);
  await pass(10_000);
  expect(take()).toEqual(['offer 3 with a restart']);
  await peer.acceptAnswer('answer');
  line.become('connected');
  await pass(30_000);
  expect(take()).toEqual(['recovered']);

  line.become('failed');
  await pass(0);
  expect(take()).toEqual(['reconnecting', 'offer 4 with a restart']);
  line.become('completed');
  expect(take()).toEqual(['recovered']);
});

test('a connection is given up after a minute, however often it fails meanwhile', async () => {
  const { peer, line, take } = await connectCaller();
  line.become('failed');
  await pass(30_000);
  line.become('failed');
  await pass(29_900);
  expect(take()).not.toContain('failed');
  await pass(200);
  expect(take()).toContain('failed');
  peer.close();
  await pass(60_000);
  expect(take()).toEqual([]);
});

test('the callee sends one offer of its own as soon as it is connected', async () => {
  const { peer, line, take } = connect(true);
  await peer.acceptOffer('offer');
  line.become('connected');
  line.become('completed');
  await pass(1000);
  expect(take()).toEqual(['connected', 'offer 2']);
});

test('candidates wait for the description they belong to', async () => {
  const { peer, line } = connect(true);
  const arrived = () => line.candidates.map(({ candidate }) => candidate);
  await peer.addRemoteCandidate({ candidate: 'a' });
  await peer.addRemoteCandidate({ candidate: 'b' });
  expect(arrived()).toEqual([]);
  await peer.acceptOffer('offer');
  expect(arrived()).toEqual(['a', 'b']);

  const orders: string[] = [];
  const { setRemoteDescription, addIceCandidate } = line;
  line.setRemoteDescription = async (description) => {
    await pass(50);
    await setRemoteDescription.call(line, description);
    orders.push(description.sdp);
  };
  line.addIceCandidate = async (candidate) => {
    await addIceCandidate.call(line, candidate);
    orders.push(candidate.candidate!);
  };
  await Promise.all([peer.acceptOffer('restart'), peer.addRemoteCandidate({ candidate: 'c' })]);
  expect(orders).toEqual(['restart', 'c']);
});

test("when both sides offer at the same time, the caller's offer wins and the callee offers again", async () => {
  const caller = await connectCaller();
  const callee = connect(true);
  await callee.peer.acceptOffer('offer');
  caller.take();

  await Promise.all([caller.peer.renegotiate(), callee.peer.renegotiate()]);
  const [[offer], [other]] = [caller.take(), callee.take()];
  expect(await caller.peer.acceptOffer(other!)).toBeNull();
  const answer = await callee.peer.acceptOffer(offer!);
  await caller.peer.acceptAnswer(answer!);
  await callee.peer.acceptAnswer('too late'); // to the offer that was rolled back
  await pass(300);
  expect(callee.take()).toEqual(['offer 4']);
});

test('after a lost connection, a standing offer is sent again, because it may have been lost too', async () => {
  const { peer, line, take } = await connectCaller();
  line.become('failed');
  await pass(0);
  line.become('connected'); // one way only, until the offer is answered
  take();
  expect(await peer.acceptOffer('restart of the other')).toBeNull();
  expect(take()).toEqual(['offer 2 with a restart']);
});

test('an offer that arrives while another is being created waits for it', async () => {
  const { peer, line } = connect(true);
  await peer.acceptOffer('offer');
  const own = peer.renegotiate();
  const answer = peer.acceptOffer('offer of the caller');
  await Promise.all([own, answer]);
  expect(line.remoteDescription?.sdp).toBe('offer of the caller');
  expect(line.signalingState).toBe('stable');
});

test('the first offer includes all earlier tracks, and a track added after it waits for the answer', async () => {
  const { peer, line, take } = connect();
  const addCamera = () =>
    peer.addTrackAndRenegotiate(new FakeTrack('video') as never, new FakeStream() as never);
  await addCamera();
  await peer.createOffer();
  await peer.acceptAnswer('answer');
  await pass(300);
  expect(take()).toEqual([]);

  await peer.createOffer();
  await addCamera();
  expect(line.getSenders()).toHaveLength(2);
  await peer.acceptAnswer('answer');
  await pass(300);
  expect(take()).toEqual(['offer 3']);
});

test('the callee sends its tracks only once the first offer has arrived', async () => {
  const { peer, line, take } = connect(true);
  const stream = new FakeStream([new FakeTrack('audio')]);
  peer.addLocalStream(stream as never);
  const camera = new FakeTrack('video');
  stream.addTrack(camera);
  await peer.addTrackAndRenegotiate(camera as never, stream as never);
  expect(line.getSenders()).toEqual([]);
  await peer.acceptOffer('offer');
  expect(line.getSenders().map(({ track }) => track?.kind)).toEqual(['audio', 'video']);
  await pass(300);
  expect(take()).toEqual([]);
});

test('an offer that gets no answer is made again after ten seconds', async () => {
  const { peer, take } = await connectCaller();
  await peer.renegotiate();
  await pass(10_000);
  expect(take()).toEqual(['connected', 'offer 2', 'offer 3']);
  await peer.acceptAnswer('answer');
  await pass(30_000);
  expect(take()).toEqual([]);
});

test('a camera switched back on reuses its sender without a new offer', async () => {
  const { peer, line, take } = await connectCaller();
  const [first, second] = [new FakeTrack('video'), new FakeTrack('video')];
  const add = (track: FakeTrack) => peer.addTrackAndRenegotiate(track as never, new FakeStream() as never);
  await add(first);
  await peer.acceptAnswer('answer');
  expect(take()).toEqual(['connected', 'offer 2']);
  first.stop();
  await add(second);
  expect(line.getSenders().map(({ track }) => track)).toEqual([second]);
  expect(take()).toEqual([]);
});

test('only a live, unmuted video track counts as remote video', () => {
  const { peer, line, take } = connect();
  const [stream, picture] = [new FakeStream(), new FakeTrack('video')];
  const sees = (change: Partial<FakeTrack>) => Object.assign(picture, change) && peer.hasRemoteVideo();
  line.receive(new FakeTrack('audio'), stream);
  expect(peer.hasRemoteVideo()).toBe(false);
  line.receive(picture, stream);
  expect(take()).toEqual(['stream', 'stream']);
  expect(sees({})).toBe(true);
  expect(sees({ muted: true })).toBe(false);
  expect(sees({ muted: false, readyState: 'ended' })).toBe(false);
});
