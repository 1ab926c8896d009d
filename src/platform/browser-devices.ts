import type { Lens } from './camera-types';

const FACING: Record<Lens, string> = { back: 'environment', front: 'user' };

/** Cameras that do not report their direction are webcams, which face the user. */
export const getLens = (track: MediaStreamTrack): Lens =>
  track.getSettings().facingMode === FACING.back ? 'back' : 'front';

export async function openTrack(constraints: MediaStreamConstraints): Promise<MediaStreamTrack> {
  const [track] = (await navigator.mediaDevices.getUserMedia(constraints)).getTracks();
  return track!;
}

export const listCameras = async () =>
  (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput');

/** `previousDeviceId` is the device that was used until now and is not the requested one. */
export async function openCamera(
  lens: Lens,
  constraints: MediaTrackConstraints,
  previousDeviceId?: string,
): Promise<MediaStreamTrack> {
  const track = await openTrack({ video: { ...constraints, facingMode: FACING[lens] } });
  if (track.getSettings().deviceId !== previousDeviceId) return track;
  // The same camera again: webcams do not report their direction, so browsers cannot choose by it.
  const otherCamera = (await listCameras()).find(({ deviceId }) => deviceId !== previousDeviceId);
  if (!otherCamera) return track;
  track.stop();
  return openTrack({ video: { ...constraints, deviceId: { exact: otherCamera.deviceId } } });
}
