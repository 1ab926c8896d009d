import { useCallStore } from '@/store/call-store';
import { type CallSession, finish, getLiveCall, sendCallEnd, teardown } from './call-session';
import { stopSimulatedBusyCall } from './simulated-busy-call';

export function hangUp() {
  const session = getLiveCall();
  if (!session) {
    if (stopSimulatedBusyCall()) useCallStore.getState().reset();
    return;
  }
  const event = getEndEvent(session);
  finish(session, event === 'call.hangup' ? 'HANGUP' : 'CANCELLED');
  sendCallEnd(event, { callId: session.callId });
}

const getEndEvent = ({ phase }: CallSession) =>
  phase === 'active' || phase === 'reconnecting' ? 'call.hangup' : 'call.cancel';

/** Ends any call on this device immediately, without notifying anyone. */
export function forceEndCall() {
  stopSimulatedBusyCall();
  teardown();
  useCallStore.getState().reset();
}

/**
 * Runs when the page closes, the user signs out, or the app switches to or from the decoy chats. A call that
 * is still ringing here is not declined: other devices keep ringing.
 */
export function leaveCall() {
  const session = getLiveCall();
  if (!session) return;
  // Comes first, because a closing page may stop at any moment.
  if (session.phase !== 'incoming') sendCallEnd(getEndEvent(session), { callId: session.callId });
  forceEndCall();
}
