import type { CallMedia } from '@/model/types/calls';
import type { Lens } from '@/platform/camera-types';
import { capture, releaseStream, releaseTrack, switchCameraLens, turnOffCamera } from '@/platform/webrtc';
import type { CaptureDevice, CaptureOptions } from '@/platform/webrtc-types';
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

const deviceLostListeners = createListeners<[kind: string]>();

/** Fires when a headset is unplugged along with its microphone, or the browser revokes a permission. */
export const onDeviceLost = deviceLostListeners.on;

function watchForLoss(track: MediaStreamTrack) {
  track.onended = () => deviceLostListeners.emit(track.kind);
}

async function captureOrFail(options: CaptureOptions): Promise<MediaStream> {
  const result = await capture(options);
  if ('refused' in result) throw new CallPermissionDeniedError(result.refused);
  result.stream.getTracks().forEach(watchForLoss);
  return result.stream;
}

/** In a browser without a camera, a video call has only audio: check the result for a video track. */
export const captureLocalStream = (media: CallMedia): Promise<MediaStream> =>
  captureOrFail({ audio: true, video: media === 'VIDEO' ? VIDEO : undefined });

export const captureCameraTrack = async (): Promise<MediaStreamTrack | null> =>
  (await captureOrFail({ video: VIDEO })).getVideoTracks()[0] ?? null;

export const captureMicrophoneTrack = async (): Promise<MediaStreamTrack | null> =>
  (await captureOrFail({ audio: true })).getAudioTracks()[0] ?? null;

/** Releases microphone and camera. */
export function stopStream(stream: MediaStream | null) {
  if (stream) releaseStream(stream);
}

/** For a track that is not (or no longer) part of a call's stream. */
export const stopTrack = releaseTrack;

export function setAudioEnabled(stream: MediaStream | null, enabled: boolean) {
  for (const track of stream?.getAudioTracks() ?? []) track.enabled = enabled;
}

/**
 * Switching off a browser's camera releases it, so that its light goes out, and removes its track from the
 * stream. To switch it on again, it is captured and added like the first time, but needs no new offer.
 */
export function setVideoEnabled(stream: MediaStream | null, enabled: boolean) {
  if (!stream) return;
  if (!enabled) turnOffCamera(stream);
  else for (const track of stream.getVideoTracks()) track.enabled = true;
}

/** Returns the lens now in use, or null if there is no other. In a browser, the stream gets a new track. */
export async function switchCamera(
  stream: MediaStream | null,
  connection: CallPeerConnection | null,
): Promise<Lens | null> {
  const track = stream?.getVideoTracks()[0];
  if (!stream || !track) return null;
  const newCamera = await switchCameraLens(track, VIDEO);
  if (!newCamera) return null;
  if (newCamera.track !== track) {
    watchForLoss(newCamera.track);
    stream.removeTrack(track);
    stream.addTrack(newCamera.track);
    await connection?.replaceSentTrack(newCamera.track);
  }
  return newCamera.lens;
}
