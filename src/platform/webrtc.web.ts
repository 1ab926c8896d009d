import { getLens, listCameras, openCamera, openTrack } from './browser-devices';
import type { CaptureOptions, CaptureResult, SwitchedCamera } from './webrtc-types';

/** Some browsers do not support calls, or have them disabled. */
export const canCall = () => typeof RTCPeerConnection !== 'undefined';

export function openConnection(configuration: RTCConfiguration): RTCPeerConnection {
  return new RTCPeerConnection(configuration);
}

export function toIceCandidate(candidate: RTCIceCandidateInit): RTCIceCandidate {
  return new RTCIceCandidate(candidate);
}

export async function capture({ audio, video }: CaptureOptions): Promise<CaptureResult> {
  try {
    return { stream: await navigator.mediaDevices.getUserMedia({ audio, video }) };
  } catch (error) {
    const isRefused = (error as DOMException).name === 'NotAllowedError';
    if (!audio || !video) {
      if (isRefused) return { refused: audio ? 'microphone' : 'camera' };
      throw error;
    }
    // Browsers do not report which of the two failed, so the microphone is tried alone.
    const audioResult = await capture({ audio });
    const isCameraUnavailable = !isRefused; // missing or in use: the call continues with sound only
    if (isCameraUnavailable || 'refused' in audioResult) return audioResult;
    releaseStream(audioResult.stream);
    return { refused: 'camera' };
  }
}

export function releaseStream(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop();
}

export function releaseTrack(track: MediaStreamTrack) {
  track.stop();
}

/** Releases the camera, because its light would stay on otherwise. */
export function turnOffCamera(stream: MediaStream) {
  for (const track of stream.getVideoTracks()) {
    track.stop();
    stream.removeTrack(track);
  }
}

export const hasOtherCamera = async (): Promise<boolean> => (await listCameras()).length > 1;

export async function switchCameraLens(
  track: MediaStreamTrack,
  video: MediaTrackConstraints,
): Promise<SwitchedCamera | null> {
  if (!(await hasOtherCamera())) return null;
  const previousDeviceId = track.getSettings().deviceId;
  const lens = getLens(track) === 'back' ? 'front' : 'back';
  track.stop(); // many phones open only one camera at a time
  const newTrack = await openCamera(lens, video, previousDeviceId).catch(() =>
    openTrack({ video: { ...video, deviceId: previousDeviceId } }),
  );
  return { track: newTrack, lens: getLens(newTrack) };
}
