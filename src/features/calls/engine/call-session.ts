import { serverNow } from '@/core/clock';
import { callOutcomeFromEndReason } from '@/model/calls';
import type { CallEndReason, CallMedia, CallPeer, CallPhase, IncomingCallEvent } from '@/model/types/calls';
import { letCallGo, tellTabsOfCall } from '@/platform/calls-in-tabs';
import { ignoreCall } from '@/session/call-events';
import { dismissIncomingCall, setCallHandledInApp, stopOngoingCall } from '@/session/native-push';
import { dismissCallNotification } from '@/session/notifications';
import { emitCall, holdSocketAlive, releaseSocketAlive } from '@/session/realtime';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { stopCallAudioSession, stopRingback, stopRingtone } from '../call-audio';
import { tellFinishedCall } from '../finished-call';
import { stopWatchingAudioRoutes } from './audio-routes';
import { stopBusyDisplay } from './busy-display';
import { stopStream } from './call-media';
import type { CallPeerConnection } from './call-peer';
import { releaseReconnectSound } from './reconnect-sound';

interface CallOnScreen {
  callId: string;
  conversationId: string;
  peer: CallPeer;
  media: CallMedia;
  direction: 'outgoing' | 'incoming';
}

/**
 * The live call. It may end whenever somebody waits for something, so whoever goes on after a wait asks `isLive` about
 * the object he began with: another call may have taken its place, even under the same id.
 */
export interface CallSession extends Readonly<CallOnScreen> {
  readonly isCaller: boolean;
  /** The store's own may be reset already when a PIN that opens other chats ends the call. */
  phase: Exclude<CallPhase, 'idle' | 'ended'>;
  /** The two no longer ring each other, they connect. */
  isAccepted: boolean;
  connectedAt: number | null;
  peerConnection: CallPeerConnection | null;
  localStream: MediaStream | null;
  /** What the latest press makes of the camera, until it has had its turn. */
  cameraWish: boolean | null;
  /** Until it is answered. */
  ringing: IncomingCallEvent | null;
  /** The phone's own call screen has taken over the ringing. */
  isHandedOver: boolean;
  deadline?: ReturnType<typeof setTimeout>;
}

const HOLD = 'call';
const LINE_OUT_MS = 60_000;

let live: CallSession | null = null;

export const liveCall = (): CallSession | null => live;
export const isLive = (session: CallSession): boolean => session === live;

/** There must be no live call. */
export function openSession(call: CallOnScreen, ringing: IncomingCallEvent | null = null): CallSession {
  stopBusyDisplay();
  const isCaller = call.direction === 'outgoing';
  const phase = isCaller ? 'connecting' : 'incoming';
  live = {
    ...call,
    isCaller,
    phase,
    isAccepted: false,
    connectedAt: null,
    peerConnection: null,
    localStream: null,
    cameraWish: null,
    ringing,
    isHandedOver: false,
  };
  holdSocketAlive(HOLD);
  setCallHandledInApp(call.callId);
  useAudioPlaybackStore.getState().dismiss();
  if (isCaller) tellTabsOfCall();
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
  return live;
}

export function showPhase(session: CallSession, phase: CallSession['phase']) {
  session.phase = phase;
  useCallStore.getState().set({ phase });
}

/** Takes the place of the deadline before. */
export function setDeadline(session: CallSession, afterMs: number, act: () => void) {
  clearTimeout(session.deadline);
  session.deadline = setTimeout(act, afterMs);
}

/** Sends the event that ends a call. When the line is out, it leaves as soon as that is back, within a minute. */
export function tellEnd(event: string, payload: { callId: string; state?: string }) {
  ignoreCall(payload.callId);
  // A dead channel opens anew after the first try.
  void emitCall(event, payload).then((answer) => answer ?? emitCall(event, payload, LINE_OUT_MS));
}

/** Does nothing for a call that has ended already. */
export function finish(session: CallSession, endReason: CallEndReason) {
  if (!isLive(session)) return;
  teardown();
  useCallStore.getState().set({ phase: 'ended', endReason });
  if (endReason === 'ANSWERED_ELSEWHERE' || endReason === 'ANSWERED_IN_OTHER_TAB') return;
  const { callId, conversationId, peer, media, isCaller, connectedAt } = session;
  tellFinishedCall({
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

/** Here, on the phone's own call screen and in the browser's notification. */
export function stopRinging(session: CallSession | null) {
  stopRingtone();
  dismissIncomingCall();
  if (!session?.ringing) return;
  session.ringing = null;
  void dismissCallNotification(session.callId);
}

/** Gives back whatever the call has taken of the device. */
export function teardown() {
  const session = live;
  live = null;
  stopWatchingAudioRoutes();
  stopRingback();
  stopRinging(session);
  releaseReconnectSound();
  stopCallAudioSession();
  stopOngoingCall();
  setCallHandledInApp(null);
  releaseSocketAlive(HOLD);
  letCallGo();
  if (!session) return;
  clearTimeout(session.deadline);
  session.peerConnection?.close();
  stopStream(session.localStream);
  useCallStore.getState().set({ localStream: null, remoteStream: null });
}
