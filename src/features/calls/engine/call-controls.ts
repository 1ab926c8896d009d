import { useCallStore } from '@/store/call-store';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { switchScreenPolicyToVideo } from '../call-audio';
import { applyRoute } from './audio-routes';
import {
  captureCameraTrack,
  captureMicrophoneTrack,
  onDeviceLost,
  setAudioEnabled,
  setVideoEnabled,
  stopStream,
  stopTrack,
  switchCamera,
} from './call-media';
import { type CallSession, getLiveCall, isLive } from './call-session';
import { sendMediaState } from './media-updates';

const log = createDevLogger('call-service');

const getCallState = useCallStore.getState;

/** A second tap waits until the first one has changed the camera or microphone. */
const enqueue = createKeyedQueue();

export function toggleMicrophone() {
  const micEnabled = !getCallState().micEnabled;
  getCallState().set({ micEnabled });
  const session = getLiveCall();
  if (!session) return;
  setAudioEnabled(session.localStream, micEnabled);
  sendMediaState(session);
  if (micEnabled) void replaceLostMicrophone(session);
}

export async function toggleCamera() {
  const session = getLiveCall();
  if (!session) return;
  const videoEnabled = !(session.requestedCameraState ?? getCallState().videoEnabled);
  session.requestedCameraState = videoEnabled;
  await changeDevices(() => setCameraEnabled(session, videoEnabled));
  if (session.requestedCameraState === videoEnabled) session.requestedCameraState = null;
}

async function setCameraEnabled(session: CallSession, videoEnabled: boolean) {
  const hasTrack = (session.localStream?.getVideoTracks().length ?? 0) > 0;
  const needsCamera = videoEnabled && !hasTrack;
  if (!needsCamera) setVideoEnabled(session.localStream, videoEnabled);
  else if (!(await addCamera(session))) return;
  if (videoEnabled && getCallState().audioRoute === 'EARPIECE') applyRoute('SPEAKER');
  getCallState().set({ videoEnabled });
  sendMediaState(session);
}

/** Returns false without a camera, or when the call cannot use it. */
async function addCamera(session: CallSession): Promise<boolean> {
  const { localStream, peerConnection } = session;
  if (!localStream || !peerConnection) return false;
  const track = await captureCameraTrack();
  if (!track) return false;
  if (!isLive(session)) {
    stopTrack(track);
    return false;
  }
  localStream.addTrack(track);
  try {
    await peerConnection.addTrackAndRenegotiate(track, localStream);
  } catch (error) {
    localStream.removeTrack(track);
    stopTrack(track);
    throw error;
  }
  if (!isLive(session)) return false;
  switchScreenPolicyToVideo();
  setAudioEnabled(localStream, getCallState().micEnabled); // a new capture may have unmuted the microphone
  return true;
}

export const flipCamera = () =>
  changeDevices(async (session) => {
    const { localStream, peerConnection } = session;
    const lens = await switchCamera(localStream, peerConnection);
    if (!isLive(session)) return;
    const [track] = localStream?.getVideoTracks() ?? [];
    if (lens && track) getCallState().set({ backCameraTrackId: lens === 'back' ? track.id : null });
  });

/** Switches to the microphone that the system now prefers. */
export const switchMicrophoneDevice = () =>
  changeDevices(async (session) => {
    const { localStream, peerConnection } = session;
    if (!localStream || !peerConnection) return;
    const track = await captureMicrophoneTrack();
    if (!track) return;
    if (!isLive(session)) return stopTrack(track);
    track.enabled = getCallState().micEnabled;
    for (const oldTrack of localStream.getAudioTracks()) {
      localStream.removeTrack(oldTrack);
      stopTrack(oldTrack);
    }
    localStream.addTrack(track);
    await peerConnection.replaceSentTrack(track);
  });

const hasLostDevice = (session: CallSession, kind: 'audio' | 'video') =>
  isLive(session) &&
  session.localStream?.getTracks().some((track) => track.kind === kind && track.readyState === 'ended');

/** Replaces a lost microphone, or shows it as off on both sides if there is no other. */
async function replaceLostMicrophone(session: CallSession) {
  if (hasLostDevice(session, 'audio')) await switchMicrophoneDevice();
  const isReplaced = !hasLostDevice(session, 'audio');
  if (!isReplaced && getCallState().micEnabled) toggleMicrophone();
}

onDeviceLost((kind) => {
  const session = getLiveCall();
  if (!session) return;
  if (kind === 'audio') void replaceLostMicrophone(session);
  else void changeDevices(async () => {}); // only shows the lost camera as off
});

/**
 * Runs a device change. If it fails or is refused, the call stays as it was. Afterwards, a lost camera is
 * shown as off on both sides. No other camera opens automatically: whoever unplugs one may not want to be
 * seen.
 */
async function changeDevices(action: (session: CallSession) => Promise<void>) {
  const session = getLiveCall();
  if (!session) return;
  await enqueue(session.callId, async () => {
    try {
      if (isLive(session)) await action(session);
    } finally {
      if (hasLostDevice(session, 'video')) await setCameraEnabled(session, false);
    }
  }).catch((error) => log('changing the camera or microphone failed', { error: String(error) }));
  // A camera or microphone opened while the call was ending would stay on.
  if (!isLive(session)) stopStream(session.localStream);
}
