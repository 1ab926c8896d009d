import type { ServerEvents } from '@/model/server-events';
import type { IceConfiguration } from '@/model/types/calls';
import { startOngoingCall } from '@/session/native-push';
import { emitCall, emitCallSilent, reconnectPresenceSocket } from '@/session/realtime';
import { useCallStore } from '@/store/call-store';
import { createDevLogger } from '@/tools/dev-logger';
import { stopRingback } from '../call-audio';
import { CallPeerConnection } from './call-peer';
import { type CallSession, finish, isLive, sendCallEnd, setCallPhase, setDeadline } from './call-session';
import { sendMediaState } from './media-updates';
import { playReconnectingSound } from './reconnect-sound';

const log = createDevLogger('call-service');

/** Time allowed between answering and connecting. */
const CONNECT_TIMEOUT_MS = 30_000;

const sendCallState = ({ callId }: CallSession, state: 'CONNECTED' | 'RECONNECTING') =>
  void emitCall('call.state', { callId, state });

/** Ends the call as failed. The server ends it for the other side too. */
export function fail(session: CallSession) {
  if (!isLive(session)) return;
  sendCallEnd('call.state', { callId: session.callId, state: 'FAILED' });
  finish(session, 'FAILED');
}

/** Ends the call if `action` fails, instead of leaving it on the screen. */
export async function failCallOnError(session: CallSession, action: () => Promise<unknown>) {
  try {
    await action();
  } catch (error) {
    log('the call failed', { error: String(error) });
    fail(session);
  }
}

/** Marks the call as answered, and limits the time for connecting. */
export function startConnecting(session: CallSession) {
  session.isAccepted = true;
  setDeadline(session, CONNECT_TIMEOUT_MS, () => fail(session));
}

/** Shows the call outside the app as well. */
export const startOngoingCallService = ({ peer, media }: CallSession) =>
  startOngoingCall(peer.name, media === 'VIDEO');

export function showCallActive(session: CallSession) {
  if (session.phase === 'active') return;
  stopRingback();
  session.connectedAt ??= Date.now();
  useCallStore.getState().set({ connectedAt: session.connectedAt });
  setCallPhase(session, 'active');
  startOngoingCallService(session);
}

export function showReconnecting(session: CallSession) {
  if (session.phase === 'reconnecting') return;
  setCallPhase(session, 'reconnecting');
  playReconnectingSound();
}

/**
 * Shows the call as active here and on the other side. Repeats the media state, because the other side may
 * have missed changes.
 */
export function markCallConnected(session: CallSession) {
  sendCallState(session, 'CONNECTED');
  sendMediaState(session);
  showCallActive(session);
}

/** Creates the connection with the audio and video captured before. */
export function createPeerConnection(session: CallSession, iceConfiguration: IceConfiguration) {
  const { callId } = session;
  const ifLive =
    <Args extends unknown[]>(action: (...args: Args) => void) =>
    (...args: Args) => {
      if (isLive(session)) action(...args);
    };
  const connection = new CallPeerConnection(
    iceConfiguration,
    {
      onLocalCandidate: ifLive((candidate) => emitCallSilent('call.ice', { callId, candidate })),
      onRemoteStream: ifLive((remoteStream) => useCallStore.getState().set({ remoteStream })),
      onConnected: ifLive(() => {
        clearTimeout(session.deadline);
        markCallConnected(session);
      }),
      onReconnecting: ifLive(() => {
        reconnectPresenceSocket(); // also dead after a network change, and needed to restore the call
        showReconnecting(session);
        sendCallState(session, 'RECONNECTING');
      }),
      onRecovered: ifLive(() => markCallConnected(session)),
      onFailed: () => fail(session),
      onNegotiationOffer: ifLive((sdp) => void emitCall('call.sdp', { callId, type: 'offer', sdp })),
    },
    !session.isCaller, // the callee is the polite side
  );
  session.peerConnection = connection;
  if (session.localStream) connection.addLocalStream(session.localStream);
}

/** Sends the caller's first offer once the call is answered. */
export async function startNegotiation(session: CallSession) {
  const { callId, peerConnection, isAccepted } = session;
  if (!peerConnection || isAccepted) return;
  startConnecting(session);
  setCallPhase(session, 'connecting');
  await failCallOnError(session, async () => {
    const sdp = await peerConnection.createOffer();
    if (isLive(session)) await emitCall('call.sdp', { callId, type: 'offer', sdp });
  });
}

export async function handleRemoteSdp(session: CallSession, { type, sdp }: ServerEvents['call.sdp']) {
  const { callId, peerConnection } = session;
  if (!peerConnection) return;
  try {
    if (type !== 'offer') return await peerConnection.acceptAnswer(sdp);
    const answer = await peerConnection.acceptOffer(sdp);
    if (answer !== null && isLive(session))
      await emitCall('call.sdp', { callId, type: 'answer', sdp: answer });
  } catch (error) {
    log('a session description was rejected', { type, error: String(error) });
    // After the first connection, `CallPeerConnection` decides when the call has failed.
    if (session.connectedAt === null) fail(session);
  }
}

export function handleRemoteIce({ peerConnection }: CallSession, { candidate }: ServerEvents['call.ice']) {
  void peerConnection?.addRemoteCandidate(candidate as RTCIceCandidateInit);
}
