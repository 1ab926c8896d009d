import type { Lens } from './camera-types';

const FACING: Record<Lens, string> = { back: 'environment', front: 'user' };

/** Cameras that do not report their direction are webcams, which face the user. */
export const lensOf = (track: MediaStreamTrack): Lens =>
  track.getSettings().facingMode === FACING.back ? 'back' : 'front';

export async function openTrack(wish: MediaStreamConstraints): Promise<MediaStreamTrack> {
  const [track] = (await navigator.mediaDevices.getUserMedia(wish)).getTracks();
  return track!;
}

export const listCameras = async () =>
  (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput');

/** `before` is the device that was used until now and is not the requested one. */
export async function openCamera(
  lens: Lens,
  wish: MediaTrackConstraints,
  before?: string,
): Promise<MediaStreamTrack> {
  const track = await openTrack({ video: { ...wish, facingMode: FACING[lens] } });
  if (track.getSettings().deviceId !== before) return track;
  // Webcams do not report their direction.
  const other = (await listCameras()).find(({ deviceId }) => deviceId !== before);
  if (!other) return track;
  track.stop();
  return openTrack({ video: { ...wish, deviceId: { exact: other.deviceId } } });
}
