import { useCallStore } from '@/store/call-store';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { switchScreenPolicyToVideo } from '../call-audio';
import { applyRoute } from './audio-routes';
import {
  captureCameraTrack,
  captureMicrophoneTrack,
  setAudioEnabled,
  setVideoEnabled,
  stopStream,
  stopTrack,
  switchCamera,
} from './call-media';
import { type CallSession, isLive, liveCall } from './call-session';
import { announceMedia } from './media-updates';

const log = createDevLogger('call-service');

const call = useCallStore.getState;

/** A second press waits until the first one has changed camera or microphone. */
const inTurn = createKeyedQueue();

export function toggleMicrophone() {
  const micEnabled = !call().micEnabled;
  call().set({ micEnabled });
  const session = liveCall();
  if (!session) return;
  setAudioEnabled(session.localStream, micEnabled);
  announceMedia(session);
  if (micEnabled) void replaceLostMicrophone(session);
}

export const toggleCamera = () =>
  changeDevices(async (session) => {
    const { videoEnabled } = call();
    const hasTrack = (session.localStream?.getVideoTracks().length ?? 0) > 0;
    if (videoEnabled || hasTrack) setVideoEnabled(session.localStream, !videoEnabled);
    else if (!(await addCamera(session))) return;
    if (!videoEnabled && call().audioRoute === 'EARPIECE') applyRoute('SPEAKER');
    call().set({ videoEnabled: !videoEnabled });
    announceMedia(session);
  });

/** False without a camera, or when the call cannot show it (any more). */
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
  setAudioEnabled(localStream, call().micEnabled); // a new capture may have opened the microphone
  return true;
}

export const flipCamera = () =>
  changeDevices(async (session) => {
    const { localStream, peerConnection } = session;
    const lens = await switchCamera(localStream, peerConnection);
    if (!isLive(session)) return;
    const [track] = localStream?.getVideoTracks() ?? [];
    if (lens && track) call().set({ backCameraTrackId: lens === 'back' ? track.id : null });
  });

/** To the one that the system now prefers. */
export const switchMicrophoneDevice = () =>
  changeDevices(async (session) => {
    const { localStream, peerConnection } = session;
    if (!localStream || !peerConnection) return;
    const track = await captureMicrophoneTrack();
    if (!track) return;
    if (!isLive(session)) return stopTrack(track);
    track.enabled = call().micEnabled;
    for (const former of localStream.getAudioTracks()) {
      localStream.removeTrack(former);
      stopTrack(former);
    }
    localStream.addTrack(track);
    keepMicrophone(session);
    await peerConnection.replaceSentTrack(track);
  });

/** A headset takes its microphone along when it is unplugged, and a browser may take back its permission. */
export function keepMicrophone(session: CallSession) {
  for (const track of session.localStream?.getAudioTracks() ?? []) {
    track.onended = () => void replaceLostMicrophone(session);
  }
}

/** Without another one, both sides see that the microphone is off. */
async function replaceLostMicrophone(session: CallSession) {
  const isLost = () =>
    isLive(session) && session.localStream?.getAudioTracks().some(({ readyState }) => readyState === 'ended');
  if (isLost()) await switchMicrophoneDevice();
  if (isLost() && call().micEnabled) toggleMicrophone();
}

/** A device that fails or is refused leaves the call as it was. */
async function changeDevices(act: (session: CallSession) => Promise<void>) {
  const session = liveCall();
  if (!session) return;
  await inTurn(session.callId, async () => {
    if (isLive(session)) await act(session);
  }).catch((error) => log('no change of devices', { error: String(error) }));
  // A camera or microphone that was opened while the call ended would stay on.
  if (!isLive(session)) stopStream(session.localStream);
}
