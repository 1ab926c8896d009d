import type { CallMedia } from '@/model/types/calls';
import type { Lens } from '@/platform/camera-types';
import { capture, darkenCamera, releaseStream, releaseTrack, turnCamera } from '@/platform/webrtc';
import type { CaptureDevice, CaptureWish } from '@/platform/webrtc-types';
import { createListeners } from '@/tools/listeners';
import type { CallPeerConnection } from './call-peer';

const VIDEO: MediaTrackConstraints = {
  facingMode: 'user',
  width: { ideal: 1280 },
  height: { ideal: 720 },
  frameRate: { ideal: 30 },
};

const MESSAGES: Record<CaptureDevice, string> = {
  microphone: 'Нет доступа к микрофону',
  camera: 'Нет доступа к камере',
};

export class CallPermissionDeniedError extends Error {
  constructor(readonly kind: CaptureDevice) {
    super(MESSAGES[kind]);
    this.name = 'CallPermissionDeniedError';
  }
}

const losses = createListeners<[kind: string]>();

/** A headset takes its microphone along when it is unplugged, and a browser may take back its permission. */
export const onDeviceLost = losses.on;

function watch(track: MediaStreamTrack) {
  track.onended = () => losses.tell(track.kind);
}

async function captureOrFail(wish: CaptureWish): Promise<MediaStream> {
  const result = await capture(wish);
  if ('refused' in result) throw new CallPermissionDeniedError(result.refused);
  result.stream.getTracks().forEach(watch);
  return result.stream;
}

/** In a browser without a camera a video call has only sound: look for a video track in what comes back. */
export const captureLocalStream = (media: CallMedia): Promise<MediaStream> =>
  captureOrFail({ audio: true, video: media === 'VIDEO' ? VIDEO : undefined });

export const captureCameraTrack = async (): Promise<MediaStreamTrack | null> =>
  (await captureOrFail({ video: VIDEO })).getVideoTracks()[0] ?? null;

export const captureMicrophoneTrack = async (): Promise<MediaStreamTrack | null> =>
  (await captureOrFail({ audio: true })).getAudioTracks()[0] ?? null;

/** Gives microphone and camera back. */
export function stopStream(stream: MediaStream | null) {
  if (stream) releaseStream(stream);
}

/** For a track that belongs to no stream of a call (any more). */
export const stopTrack = releaseTrack;

export function setAudioEnabled(stream: MediaStream | null, enabled: boolean) {
  for (const track of stream?.getAudioTracks() ?? []) track.enabled = enabled;
}

/**
 * Switched off, a browser's camera is given back, so that its light goes out, and its track leaves the stream: to be
 * on again, it is captured and added like the first time, which then needs no offer.
 */
export function setVideoEnabled(stream: MediaStream | null, enabled: boolean) {
  if (!stream) return;
  if (!enabled) darkenCamera(stream);
  else for (const track of stream.getVideoTracks()) track.enabled = true;
}

/** The lens that is looked through now, or null when there is no other. In a browser the stream gets a new track. */
export async function switchCamera(
  stream: MediaStream | null,
  connection: CallPeerConnection | null,
): Promise<Lens | null> {
  const track = stream?.getVideoTracks()[0];
  if (!stream || !track) return null;
  const turned = await turnCamera(track, VIDEO);
  if (!turned) return null;
  if (turned.track !== track) {
    watch(turned.track);
    stream.removeTrack(track);
    stream.addTrack(turned.track);
    await connection?.replaceSentTrack(turned.track);
  }
  return turned.lens;
}
