import { getCall } from '@/api/calls-api';
import { onDecoyModeChange } from '@/core/current-account';
import { getAppState, onAppStateChange, onPageHide } from '@/platform/app-state';
import { isCallInOtherTab, onSilencedByTab } from '@/platform/calls-in-tabs';
import { type CallEventHandlers, setCallEventHandlers } from '@/session/call-events';
import { onChannelEvent } from '@/session/server-events';
import { onSessionEnding, useAuthStore } from '@/store/auth-store';
import { stopRingtone } from '../call-audio';
import { handleIncoming } from './answering-calls';
import {
  handleRemoteIce,
  handleRemoteSdp,
  markCallConnected,
  showCallActive,
  showReconnecting,
  startNegotiation,
} from './call-connection';
import { type CallSession, finish, getLiveCall, isLive, setCallPhase } from './call-session';
import { leaveCall } from './hanging-up';
import { handleMediaUpdate } from './media-updates';
import { attachNativeCallHandlers, restorePendingNativeCall } from './native-calls';
import { offerFullScreenCallPermission, offerNotificationPermission } from './permission-prompts';

/* Everything that a call needs, in a separate chunk. Screens use it through call-service.ts. */

export * from './answering-calls';
export * from './audio-routes';
export * from './call-controls';
export * from './hanging-up';
export * from './placing-calls';

const PROMPT_DELAY_AFTER_START_MS = 8000;
const PROMPT_DELAY_AFTER_RETURN_MS = 1500;

/** The server notifies every tab of this device. Only the tab with the call acts. */
const forLiveCall =
  <Event extends { callId: string }>(handler: (session: CallSession, event: Event) => unknown) =>
  (event: Event) => {
    const session = getLiveCall();
    if (session?.callId === event.callId) handler(session, event);
  };

export const callEvents = {
  onIncoming: handleIncoming,
  onRinging: forLiveCall((session) => {
    if (session.isCaller && !session.isAccepted) setCallPhase(session, 'outgoing');
  }),
  onAccepted: forLiveCall(startNegotiation),
  onDeclined: forLiveCall((session) => finish(session, 'DECLINED')),
  onEnded: forLiveCall((session, { reason }) => {
    if (reason === 'ANSWERED_ELSEWHERE') void finishAnsweredElsewhere(session);
    else finish(session, reason ?? 'HANGUP');
  }),
  onSdp: forLiveCall(handleRemoteSdp),
  onIce: forLiveCall(handleRemoteIce),
  onStatusChanged: forLiveCall((session, { status, iceRestart }) => {
    if (status === 'CONNECTED') showCallActive(session);
    else if (status === 'RECONNECTING') showReconnecting(session);
    else if (iceRestart && session.isCaller) void session.peerConnection?.restartIce();
  }),
  onMediaUpdate: forLiveCall(handleMediaUpdate),
} satisfies CallEventHandlers;

async function finishAnsweredElsewhere(session: CallSession) {
  finish(session, (await isCallInOtherTab()) ? 'ANSWERED_IN_OTHER_TAB' : 'ANSWERED_ELSEWHERE');
}

/** Resyncs the call after a reconnect: events sent over a dead socket are lost in both directions. */
async function resyncCall() {
  const session = getLiveCall();
  const call = session && (await getCall(session.callId).catch(() => null));
  if (!call || !isLive(session)) return;
  if (call.status === 'ENDED') finish(session, call.endReason ?? 'HANGUP');
  else if (session.peerConnection?.isUp()) markCallConnected(session);
  else if (session.isCaller && call.status !== 'RINGING') await startNegotiation(session);
}

function initCallService() {
  attachNativeCallHandlers();
  void restorePendingNativeCall();
  setTimeout(offerPermissions, PROMPT_DELAY_AFTER_START_MS);
  onAppStateChange((state) => {
    if (state === 'active') setTimeout(offerPermissions, PROMPT_DELAY_AFTER_RETURN_MS);
  });
  setCallEventHandlers(callEvents);
  onChannelEvent('connected', () => void resyncCall());
  onSessionEnding(leaveCall);
  onDecoyModeChange(leaveCall);
  onPageHide(leaveCall);
  onSilencedByTab((callId) => {
    if (getLiveCall()?.callId === callId) stopRingtone();
  });
}

async function offerPermissions() {
  if (useAuthStore.getState().status !== 'authenticated' || getAppState() !== 'active') return;
  await offerNotificationPermission();
  offerFullScreenCallPermission();
}

initCallService();
