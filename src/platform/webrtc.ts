// biome-ignore lint/correctness/useReactNativePlatformComponents: Android is the only phone platform
import { type Permission, PermissionsAndroid } from 'react-native';
import type { CaptureOptions, CaptureResult, SwitchedCamera } from './webrtc-types';

/** Loaded with the first call, because importing the package starts its whole engine. */
const loadWebrtc = (): typeof import('react-native-webrtc') => require('react-native-webrtc');

type NativeStream = import('react-native-webrtc').MediaStream;
type NativeTrack = import('react-native-webrtc').MediaStreamTrack;

// The package implements the objects of browsers, but not their types.
const toNativeStream = (stream: MediaStream) => stream as unknown as NativeStream;
const toNativeTrack = (track: MediaStreamTrack) => track as unknown as NativeTrack;

export const canCall = () => true;

export function openConnection(configuration: RTCConfiguration): RTCPeerConnection {
  // The package modifies the servers it is given.
  const iceServers = (configuration.iceServers ?? []).map((server) => ({ ...server }));
  const { RTCPeerConnection } = loadWebrtc();
  return new RTCPeerConnection({ ...configuration, iceServers } as object) as unknown as RTCPeerConnection;
}

export function toIceCandidate(candidate: RTCIceCandidateInit): RTCIceCandidate {
  return new (loadWebrtc().RTCIceCandidate)(candidate) as unknown as RTCIceCandidate;
}

/** Asks the user for permission first. In a browser without a camera, the stream contains only sound. */
export async function capture({ audio, video }: CaptureOptions): Promise<CaptureResult> {
  const { RECORD_AUDIO, CAMERA } = PermissionsAndroid.PERMISSIONS;
  const permissions: Permission[] = [...(audio ? [RECORD_AUDIO] : []), ...(video ? [CAMERA] : [])];
  const results = await PermissionsAndroid.requestMultiple(permissions);
  if (audio && results[RECORD_AUDIO] !== 'granted') return { refused: 'microphone' };
  if (video && results[CAMERA] !== 'granted') return { refused: 'camera' };
  const stream = await loadWebrtc().mediaDevices.getUserMedia({ audio, video } as object);
  return { stream: stream as unknown as MediaStream };
}

/** Releases the stream and its devices. */
export function releaseStream(stream: MediaStream) {
  toNativeStream(stream).release();
}

export function releaseTrack(track: MediaStreamTrack) {
  toNativeTrack(track).release();
}

/** Browsers release the camera and remove its track; on phones, the track only has to be enabled again. */
export function turnOffCamera(stream: MediaStream) {
  for (const track of stream.getVideoTracks()) track.enabled = false;
}

export async function hasOtherCamera(): Promise<boolean> {
  const devices = (await loadWebrtc().mediaDevices.enumerateDevices()) as { kind: string }[];
  return devices.filter(({ kind }) => kind === 'videoinput').length > 1;
}

/** Switches between the front and the back camera. Returns null if there is only one. */
export async function switchCameraLens(
  track: MediaStreamTrack,
  video: MediaTrackConstraints,
): Promise<SwitchedCamera | null> {
  if (!(await hasOtherCamera())) return null;
  const isBack = track.getSettings().facingMode === 'environment';
  await track.applyConstraints({ ...video, facingMode: isBack ? 'user' : 'environment' });
  return { track, lens: isBack ? 'front' : 'back' };
}
