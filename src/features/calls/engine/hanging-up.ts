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

/** Ends whatever call is in progress on this device, at once and without telling anybody. */
export function forceEndCall() {
  stopBusyDisplay();
  teardown();
  useCallStore.getState().reset();
}

/**
 * The page closes, the person signs out, or the PIN opens the other chats. A call that still rings here is not declined:
 * other devices go on ringing.
 */
export function leaveCall() {
  const session = liveCall();
  if (!session) return;
  // Before anything else: a page that closes may stop at any moment.
  if (session.phase !== 'incoming') tellEnd(endingEvent(session), { callId: session.callId });
  forceEndCall();
}
