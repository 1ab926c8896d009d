import type { Lens } from './camera-types';
import type { CaptureDevice, CaptureOptions, CaptureResult, SwitchedCamera } from './webrtc-types';

/** The devices of a test, and the tracks captured from them. */
export const devices = {
  /** The device to which the user denies access. */
  refused: null as CaptureDevice | null,
  cameras: 2,
  /** Awaited before every capture, so that a test can delay captures or make them fail. */
  beforeCapture: async () => {},
  /** Every track that was ever captured. */
  tracks: [] as FakeTrack[],
  reset() {
    Object.assign(devices, { refused: null, cameras: 2, beforeCapture: async () => {}, tracks: [] });
  },
};

let lastId = 0;

export class FakeTrack {
  readonly id: string;
  enabled = true;
  muted = false;
  readyState: MediaStreamTrackState = 'live';
  onended: (() => void) | null = null;
  constructor(
    readonly kind: 'audio' | 'video',
    public lens: Lens = 'front',
  ) {
    lastId += 1;
    this.id = `${kind}-${lastId}`;
  }

  stop() {
    this.readyState = 'ended';
  }

  /** Simulates that the device was unplugged or may no longer be used. */
  disconnect() {
    this.stop();
    this.onended?.();
  }
}

export class FakeStream {
  readonly id = `stream-${++lastId}`;
  constructor(private tracks: FakeTrack[] = []) {}

  getTracks = () => [...this.tracks];
  getAudioTracks = () => this.tracks.filter(({ kind }) => kind === 'audio');
  getVideoTracks = () => this.tracks.filter(({ kind }) => kind === 'video');

  addTrack(track: FakeTrack) {
    if (!this.tracks.includes(track)) this.tracks.push(track);
  }

  removeTrack(track: FakeTrack) {
    this.tracks = this.tracks.filter((other) => other !== track);
  }
}

class FakeSender {
  constructor(public track: FakeTrack | null) {}

  async replaceTrack(track: FakeTrack | null) {
    this.track = track;
  }
}

type Description = { type: RTCSdpType; sdp: string };

/** Every connection that was opened, the latest last. */
export const connections: FakeConnection[] = [];

/** Follows the real rules for descriptions and candidates. What the network does is up to the test. */
class FakeConnection {
  signalingState: RTCSignalingState = 'stable';
  iceConnectionState: RTCIceConnectionState = 'new';
  localDescription: Description | null = null;
  remoteDescription: Description | null = null;
  /** As received from the other side. */
  readonly candidates: RTCIceCandidateInit[] = [];
  private readonly senders: FakeSender[] = [];
  private readonly receivers: { track: FakeTrack }[] = [];
  private descriptions = 0;

  onicecandidate: ((event: { candidate: unknown }) => void) | null = null;
  ontrack: ((event: { track: FakeTrack; streams: FakeStream[] }) => void) | null = null;
  oniceconnectionstatechange: (() => void) | null = null;

  constructor(readonly configuration: RTCConfiguration) {}

  // --- Used by tests

  changeIceState(state: RTCIceConnectionState) {
    this.iceConnectionState = state;
    this.oniceconnectionstatechange?.();
  }

  /** Simulates a candidate found on this side, or the end of the search with null. */
  findCandidate(candidate: RTCIceCandidateInit | null) {
    this.onicecandidate?.({ candidate });
  }

  /** Simulates a track that arrives from the other side. */
  receive(track: FakeTrack, stream: FakeStream) {
    stream.addTrack(track);
    this.receivers.push({ track });
    this.ontrack?.({ track, streams: [stream] });
  }

  // --- Used by the app

  getSenders = () => [...this.senders];
  getReceivers = () => [...this.receivers];

  addTrack(track: FakeTrack) {
    const sender = new FakeSender(track);
    this.senders.push(sender);
    return sender;
  }

  createOffer = async (options?: RTCOfferOptions): Promise<Description> =>
    this.describe('offer', options?.iceRestart ? ' with a restart' : '');

  createAnswer = async (): Promise<Description> => {
    this.assertState(['have-remote-offer'], 'createAnswer');
    return this.describe('answer');
  };

  async setLocalDescription(description: Description) {
    await null; // as in browsers, the state changes only after the call has returned
    const { type } = description;
    if (type === 'rollback') this.assertState(['have-local-offer'], 'rollback');
    else this.assertState(type === 'offer' ? ['stable', 'have-local-offer'] : ['have-remote-offer'], type);
    this.signalingState = type === 'offer' ? 'have-local-offer' : 'stable';
    this.localDescription = type === 'rollback' ? null : description;
  }

  async setRemoteDescription(description: Description) {
    await null;
    const isOffer = description.type === 'offer';
    this.assertState(isOffer ? ['stable'] : ['have-local-offer'], `remote ${description.type}`);
    this.signalingState = isOffer ? 'have-remote-offer' : 'stable';
    this.remoteDescription = description;
  }

  async addIceCandidate(candidate: RTCIceCandidateInit) {
    if (!this.remoteDescription) throw new Error('No remote description');
    this.candidates.push(candidate);
  }

  close() {
    this.signalingState = 'closed';
    this.iceConnectionState = 'closed';
  }

  private describe(type: RTCSdpType, suffix = ''): Description {
    this.descriptions += 1;
    return { type, sdp: `${type} ${this.descriptions}${suffix}` };
  }

  private assertState(states: RTCSignalingState[], step: string) {
    if (!states.includes(this.signalingState)) throw new Error(`${step} in state ${this.signalingState}`);
  }
}

export const canCall = () => true;

export function openConnection(configuration: RTCConfiguration): RTCPeerConnection {
  const connection = new FakeConnection(configuration);
  connections.push(connection);
  return connection as unknown as RTCPeerConnection;
}

export function toIceCandidate(candidate: RTCIceCandidateInit): RTCIceCandidate {
  return candidate as RTCIceCandidate;
}

export async function capture({ audio, video }: CaptureOptions): Promise<CaptureResult> {
  await devices.beforeCapture();
  const { refused, cameras } = devices;
  if (refused === 'microphone' && audio) return { refused };
  if (refused === 'camera' && video) return { refused };
  const tracks = [
    ...(audio ? [new FakeTrack('audio')] : []),
    ...(video && cameras > 0 ? [new FakeTrack('video')] : []),
  ];
  devices.tracks.push(...tracks);
  return { stream: new FakeStream(tracks) as unknown as MediaStream };
}

export function releaseStream(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop();
}

export function releaseTrack(track: MediaStreamTrack) {
  track.stop();
}

/** Behaves like a browser. */
export function turnOffCamera(stream: MediaStream) {
  for (const track of stream.getVideoTracks()) {
    track.stop();
    stream.removeTrack(track);
  }
}

export const hasOtherCamera = async (): Promise<boolean> => devices.cameras > 1;

export async function switchCameraLens(track: MediaStreamTrack): Promise<SwitchedCamera | null> {
  if (devices.cameras < 2) return null;
  const lens = (track as unknown as FakeTrack).lens === 'front' ? 'back' : 'front';
  track.stop();
  await devices.beforeCapture();
  const newTrack = new FakeTrack('video', lens);
  devices.tracks.push(newTrack);
  return { track: newTrack as unknown as MediaStreamTrack, lens };
}
