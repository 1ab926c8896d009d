import type { ServerEvents } from '@/model/server-events';
import type { IceConfiguration } from '@/model/types/calls';
import { startOngoingCall } from '@/session/native-push';
import { emitCall, emitCallSilent, reconnectPresenceSocket } from '@/session/realtime';
import { useCallStore } from '@/store/call-store';
import { createDevLogger } from '@/tools/dev-logger';
import { stopRingback } from '../call-audio';
import { CallPeerConnection } from './call-peer';
import { type CallSession, finish, isLive, setDeadline, showPhase, tellEnd } from './call-session';
import { announceMedia } from './media-updates';
import { playReconnectingSound } from './reconnect-sound';

const log = createDevLogger('call-service');

/** From the answer to the first sound. */
const CONNECTING_MS = 30_000;

const tellState = ({ callId }: CallSession, state: 'CONNECTED' | 'RECONNECTING') =>
  void emitCall('call.state', { callId, state });

/** The server ends the call for the other side, too. */
export function fail(session: CallSession) {
  if (!isLive(session)) return;
  tellEnd('call.state', { callId: session.callId, state: 'FAILED' });
  finish(session, 'FAILED');
}

/** Whatever goes wrong ends the call instead of leaving it on the screen. */
export async function orFail(session: CallSession, act: () => Promise<unknown>) {
  try {
    await act();
  } catch (error) {
    log('the call failed', { error: String(error) });
    fail(session);
  }
}

/** Somebody has answered: the phones no longer ring, and the two have to find each other. */
export function beginConnecting(session: CallSession) {
  session.isAccepted = true;
  setDeadline(session, CONNECTING_MS, () => fail(session));
}

/** The phone shows the call outside the app as well. */
export const startOngoingCallService = ({ peer, media }: CallSession) =>
  startOngoingCall(peer.name, media === 'VIDEO');

export function showActive(session: CallSession) {
  if (session.phase === 'active') return;
  stopRingback();
  session.connectedAt ??= Date.now();
  useCallStore.getState().set({ connectedAt: session.connectedAt });
  showPhase(session, 'active');
  startOngoingCallService(session);
}

export function showReconnecting(session: CallSession) {
  if (session.phase === 'reconnecting') return;
  showPhase(session, 'reconnecting');
  playReconnectingSound();
}

/** The line is up. The other side knows nothing of what was muted meanwhile. */
export function goOnTalking(session: CallSession) {
  tellState(session, 'CONNECTED');
  announceMedia(session);
  showActive(session);
}

/** Ready to talk, with the sound and picture that were captured before. */
export function createPeerConnection(session: CallSession, iceConfiguration: IceConfiguration) {
  const { callId } = session;
  const whileLive =
    <Values extends unknown[]>(act: (...values: Values) => void) =>
    (...values: Values) => {
      if (isLive(session)) act(...values);
    };
  const connection = new CallPeerConnection(
    iceConfiguration,
    {
      onLocalCandidate: whileLive((candidate) => emitCallSilent('call.ice', { callId, candidate })),
      onRemoteStream: whileLive((remoteStream) => useCallStore.getState().set({ remoteStream })),
      onConnected: whileLive(() => {
        clearTimeout(session.deadline);
        goOnTalking(session);
      }),
      onReconnecting: whileLive(() => {
        reconnectPresenceSocket(); // dead as well after a change of network, and the call comes back through it
        showReconnecting(session);
        tellState(session, 'RECONNECTING');
      }),
      onRecovered: whileLive(() => goOnTalking(session)),
      onFailed: () => fail(session),
      onNegotiationOffer: whileLive((sdp) => void emitCall('call.sdp', { callId, type: 'offer', sdp })),
    },
    !session.isCaller,
  );
  session.peerConnection = connection;
  if (session.localStream) connection.addLocalStream(session.localStream);
}

/** The caller's first offer, when the other has answered. */
export async function startNegotiation(session: CallSession) {
  const { callId, peerConnection, isAccepted } = session;
  if (!peerConnection || isAccepted) return;
  beginConnecting(session);
  showPhase(session, 'connecting');
  await orFail(session, async () => {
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
    log('a description was refused', { type, error: String(error) });
    // Once the two have talked, `CallPeerConnection` decides when the call has failed.
    if (session.connectedAt === null) fail(session);
  }
}

export function handleRemoteIce({ peerConnection }: CallSession, { candidate }: ServerEvents['call.ice']) {
  void peerConnection?.addRemoteCandidate(candidate as RTCIceCandidateInit);
}
