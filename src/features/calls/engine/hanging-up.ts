import { useCallStore } from '@/store/call-store';
import { stopBusyDisplay } from './busy-display';
import { type CallSession, finish, liveCall, teardown, tellEnd } from './call-session';

export function hangUp() {
  const session = liveCall();
  if (!session) {
    if (stopBusyDisplay()) useCallStore.getState().reset();
    return;
  }
  const event = endingEvent(session);
  finish(session, event === 'call.hangup' ? 'HANGUP' : 'CANCELLED');
  tellEnd(event, { callId: session.callId });
}

const endingEvent = ({ phase }: CallSession) =>
  phase === 'active' || phase === 'reconnecting' ? 'call.hangup' : 'call.cancel';

/** Ends any call on this device immediately, without notifying anyone. */
export function forceEndCall() {
  stopBusyDisplay();
  teardown();
  useCallStore.getState().reset();
}

/**
 * Runs when the page closes, the user signs out, or the app switches to or from the decoy chats. A call that
 * is still ringing here is not declined: other devices keep ringing.
 */
export function leaveCall() {
  const session = liveCall();
  if (!session) return;
  // Comes first, because a closing page may stop at any moment.
  if (session.phase !== 'incoming') tellEnd(endingEvent(session), { callId: session.callId });
  forceEndCall();
}
