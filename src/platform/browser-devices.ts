import type { Lens } from './camera-types';

const FACING: Record<Lens, string> = { back: 'environment', front: 'user' };

/** Cameras that do not say where they look stand on a desk, before the person. */
export const lensOf = (track: MediaStreamTrack): Lens =>
  track.getSettings().facingMode === FACING.back ? 'back' : 'front';

export async function openTrack(wish: MediaStreamConstraints): Promise<MediaStreamTrack> {
  const [track] = (await navigator.mediaDevices.getUserMedia(wish)).getTracks();
  return track!;
}

export const listCameras = async () =>
  (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput');

/** `before`: the device that was used until now, which is not the one meant. */
export async function openCamera(
  lens: Lens,
  wish: MediaTrackConstraints,
  before?: string,
): Promise<MediaStreamTrack> {
  const track = await openTrack({ video: { ...wish, facingMode: FACING[lens] } });
  if (track.getSettings().deviceId !== before) return track;
  // Cameras that stand on a desk do not say where they look.
  const other = (await listCameras()).find(({ deviceId }) => deviceId !== before);
  if (!other) return track;
  track.stop();
  return openTrack({ video: { ...wish, deviceId: { exact: other.deviceId } } });
}
