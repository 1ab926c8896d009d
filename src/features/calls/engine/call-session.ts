import { serverNow } from '@/core/clock';
import { callOutcomeFromEndReason } from '@/model/calls';
import type { CallEndReason, CallMedia, CallPeer, CallPhase, IncomingCallEvent } from '@/model/types/calls';
import { notifyTabsOfCall, releaseCallLock } from '@/platform/calls-in-tabs';
import { ignoreCall } from '@/session/call-events';
import { dismissIncomingCall, setCallHandledInApp, stopOngoingCall } from '@/session/native-push';
import { dismissCallNotification } from '@/session/notifications';
import { emitCall, holdSocketAlive, releaseSocketAlive } from '@/session/realtime';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { stopCallAudioSession, stopRingback, stopRingtone } from '../call-audio';
import { notifyCallFinished } from '../finished-call';
import { stopWatchingAudioRoutes } from './audio-routes';
import { stopStream } from './call-media';
import type { CallPeerConnection } from './call-peer';
import { releaseReconnectSound } from './reconnect-sound';
import { stopSimulatedBusyCall } from './simulated-busy-call';

interface CallDetails {
  callId: string;
  conversationId: string;
  peer: CallPeer;
  media: CallMedia;
  direction: 'outgoing' | 'incoming';
}

/**
 * The live call. It may end during any `await`, so callers check `isLive` afterwards with the session they
 * started with: another call may have taken its place, even under the same id.
 */
export interface CallSession extends Readonly<CallDetails> {
  readonly isCaller: boolean;
  /**
   * Also stored here, because the store's phase may already be reset when a switch to or from the decoy chats
   * ends the call.
   */
  phase: Exclude<CallPhase, 'idle' | 'ended'>;
  /** The call was answered. */
  isAccepted: boolean;
  connectedAt: number | null;
  peerConnection: CallPeerConnection | null;
  localStream: MediaStream | null;
  /** Camera state requested by the latest tap, until it has been applied. */
  requestedCameraState: boolean | null;
  /** The incoming event, until the call is answered. */
  ringingEvent: IncomingCallEvent | null;
  /** The phone's native call screen has taken over the ringing. */
  isHandedOver: boolean;
  deadline?: ReturnType<typeof setTimeout>;
}

const SOCKET_HOLD = 'call';
const OFFLINE_TIMEOUT_MS = 60_000;

let liveCall: CallSession | null = null;

export const getLiveCall = (): CallSession | null => liveCall;
export const isLive = (session: CallSession): boolean => session === liveCall;

/** Starts a session. There must be no live call. */
export function openSession(call: CallDetails, ringingEvent: IncomingCallEvent | null = null): CallSession {
  stopSimulatedBusyCall();
  const isCaller = call.direction === 'outgoing';
  const phase = isCaller ? 'connecting' : 'incoming';
  liveCall = {
    ...call,
    isCaller,
    phase,
    isAccepted: false,
    connectedAt: null,
    peerConnection: null,
    localStream: null,
    requestedCameraState: null,
    ringingEvent,
    isHandedOver: false,
  };
  holdSocketAlive(SOCKET_HOLD);
  setCallHandledInApp(call.callId);
  useAudioPlaybackStore.getState().dismiss();
  if (isCaller) notifyTabsOfCall();
  const videoEnabled = call.media === 'VIDEO';
  useCallStore.getState().set({
    ...call,
    phase,
    endReason: null,
    connectedAt: null,
    micEnabled: true,
    videoEnabled,
    remoteAudioEnabled: true,
    remoteVideoEnabled: videoEnabled,
    remoteVideoWasOn: false,
    minimized: false,
  });
  return liveCall;
}

export function setCallPhase(session: CallSession, phase: CallSession['phase']) {
  session.phase = phase;
  useCallStore.getState().set({ phase });
}

/** Replaces the previous deadline. */
export function setDeadline(session: CallSession, delayMs: number, onDeadline: () => void) {
  clearTimeout(session.deadline);
  session.deadline = setTimeout(onDeadline, delayMs);
}

/**
 * Sends the event that ends a call. If the connection is down, the event is sent once it is back, within a
 * minute.
 */
export function sendCallEnd(event: string, payload: { callId: string; state?: string }) {
  ignoreCall(payload.callId);
  // If the socket is dead, the first attempt times out and reopens it, and the second one gets through.
  void emitCall(event, payload).then((response) => response ?? emitCall(event, payload, OFFLINE_TIMEOUT_MS));
}

/** Does nothing if the call has already ended. */
export function finish(session: CallSession, endReason: CallEndReason) {
  if (!isLive(session)) return;
  teardown();
  useCallStore.getState().set({ phase: 'ended', endReason });
  if (endReason === 'ANSWERED_ELSEWHERE' || endReason === 'ANSWERED_IN_OTHER_TAB') return;
  const { callId, conversationId, peer, media, isCaller, connectedAt } = session;
  notifyCallFinished({
    callId,
    conversationId,
    peerUserId: peer.id,
    peerDisplayName: peer.name,
    peerUsername: null,
    peerAvatarUrl: peer.avatarUri,
    isOutgoing: isCaller,
    media,
    outcome: callOutcomeFromEndReason(endReason),
    durationSeconds: connectedAt && Math.max(0, Math.round((Date.now() - connectedAt) / 1000)),
    createdAt: new Date(serverNow()).toISOString(),
  });
}

/** Stops the ringing here, on the native call screen and in the browser's notification. */
export function stopRinging(session: CallSession | null) {
  stopRingtone();
  dismissIncomingCall();
  if (!session?.ringingEvent) return;
  session.ringingEvent = null;
  void dismissCallNotification(session.callId);
}

/** Releases everything the call uses on the device. */
export function teardown() {
  const session = liveCall;
  liveCall = null;
  stopWatchingAudioRoutes();
  stopRingback();
  stopRinging(session);
  releaseReconnectSound();
  stopCallAudioSession();
  stopOngoingCall();
  setCallHandledInApp(null);
  releaseSocketAlive(SOCKET_HOLD);
  releaseCallLock();
  if (!session) return;
  clearTimeout(session.deadline);
  session.peerConnection?.close();
  stopStream(session.localStream);
  useCallStore.getState().set({ localStream: null, remoteStream: null });
}
