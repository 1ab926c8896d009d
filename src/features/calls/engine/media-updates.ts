import type { ServerEvents } from '@/model/server-events';
import { emitCallSilent } from '@/session/realtime';
import { useCallStore } from '@/store/call-store';
import { createDevLogger } from '@/tools/dev-logger';
import { type CallSession, isLive } from './call-session';

const log = createDevLogger('call-service');

const VIDEO_CHECK_DELAY_MS = 4000;
const MAX_RENEGOTIATIONS = 2;

/** Notifies the other side whether our microphone and camera are on. */
export function sendMediaState({ callId }: CallSession) {
  const { micEnabled: audioEnabled, videoEnabled } = useCallStore.getState();
  emitCallSilent('call.media_update', { callId, audioEnabled, videoEnabled });
}

let videoCheckTimer: ReturnType<typeof setTimeout> | undefined;

export function handleMediaUpdate(
  session: CallSession,
  { audioEnabled, videoEnabled }: ServerEvents['call.media_update'],
) {
  const { remoteVideoWasOn, set } = useCallStore.getState();
  set({
    remoteAudioEnabled: audioEnabled,
    remoteVideoEnabled: videoEnabled,
    remoteVideoWasOn: remoteVideoWasOn || videoEnabled,
  });
  if (videoEnabled) scheduleVideoCheck(session);
}

/** Renegotiates when the other side has its camera on but no video arrives. */
function scheduleVideoCheck(session: CallSession, renegotiationCount = 0) {
  clearTimeout(videoCheckTimer);
  videoCheckTimer = setTimeout(() => {
    const { peerConnection } = session;
    if (!isLive(session) || !peerConnection || !useCallStore.getState().remoteVideoEnabled) return;
    if (peerConnection.hasRemoteVideo()) return;
    if (renegotiationCount === MAX_RENEGOTIATIONS) {
      log('no remote video arrives');
      return;
    }
    peerConnection
      .renegotiate()
      .catch((error) => log('renegotiation failed, no video arrives', { error: String(error) }));
    scheduleVideoCheck(session, renegotiationCount + 1);
  }, VIDEO_CHECK_DELAY_MS);
}
