import { dialByPhone } from '@/api/calls-api';
import { perAccountAndMode } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import { ensureDeviceIdentified } from '@/crypto/device-registration';
import { getDisplayName } from '@/model/people';
import type {
  CallEndReason,
  CallInviteAck,
  CallMedia,
  CallPeer,
  DialByPhoneResult,
} from '@/model/types/calls';
import { acquireCallLock, isCallInOtherTab } from '@/platform/calls-in-tabs';
import { isOnline } from '@/platform/network';
import { randomUuid } from '@/platform/random';
import { ApiError, apiClient, isRetriableRequestFailure } from '@/session/api-client';
import { emitCall, ensureSocketConnected } from '@/session/realtime';
import { appAlert } from '@/store/alert-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { useCallStore } from '@/store/call-store';
import { alertAlreadyInCall, alertCallNotPlaced } from '../call-alerts';
import { startRingback } from '../call-audio';
import { acceptCall, answer } from './answering-calls';
import { captureCallMedia, ensureCallsSupported } from './call-capture';
import { createPeerConnection, failCallOnError, startOngoingCallService } from './call-connection';
import {
  type CallSession,
  finish,
  getLiveCall,
  isLive,
  openSession,
  sendCallEnd,
  setCallPhase,
  setDeadline,
  teardown,
} from './call-session';
import { ringDeadlineMs } from './ring-deadline';
import { showBusyForUnreachableNumber } from './simulated-busy-call';

/** If the server does not end an unanswered call, it ends here this long after its deadline. */
const RING_SLACK_MS = 3000;
const SERVER_CHECK_TIMEOUT_MS = 6000;

export async function startCall(conversationId: string, peer: CallPeer, media: CallMedia) {
  const current = getLiveCall();
  if (current) {
    useCallStore.getState().set({ minimized: false });
    if (current.conversationId === conversationId) await acceptCall(); // if it is ringing here
    return;
  }
  if (useBlockedUsersStore.getState().ids.has(peer.id)) {
    appAlert('Пользователь заблокирован', 'Разблокируйте пользователя, чтобы позвонить ему.');
    return;
  }
  if (!ensureCallsSupported()) return;
  if (!isOnline()) return alertCallNotPlaced();
  const callId = randomUuid();
  const session = openSession({ callId, conversationId, peer, media, direction: 'outgoing' });
  await failCallOnError(session, () => invite(session));
}

/**
 * The socket may be dead without having noticed. An invite sent into it arrives after the reconnect, and
 * leaves the other user a missed call that never rang.
 */
const isServerReachable = () =>
  apiClient.get('/app-version', { timeoutMs: SERVER_CHECK_TIMEOUT_MS }).then(
    () => true,
    (error) => error instanceof ApiError,
  );

/**
 * Waits until a device that has just signed in is registered, because the server accepts calls only from
 * registered devices. Resolves with false if the registration fails.
 */
const waitForDeviceRegistration = () =>
  ensureDeviceIdentified().then(
    () => true,
    () => false,
  );

async function invite(session: CallSession) {
  const reachabilityCheck = isServerReachable(); // runs while the microphone starts
  if (!(await captureCallMedia(session))) return finish(session, 'FAILED');
  if (isDecoyMode()) return finish(session, 'UNREACHABLE');
  const isConnected =
    (await reachabilityCheck) && (await waitForDeviceRegistration()) && (await ensureSocketConnected());
  if (!isLive(session)) return;
  if (!isConnected) return abandonCall();

  const ack = await sendInvite(session);
  if (!isLive(session)) return;
  if (!ack) {
    sendCallEnd('call.cancel', { callId: session.callId }); // the other side may be ringing all the same
    return abandonCall();
  }
  if (!ack.ok) return handleRefusedInvite(session, ack);

  acquireCallLock();
  createPeerConnection(session, ack.iceServers);
  startRingback(useCallStore.getState().audioRoute);
  setCallPhase(session, 'outgoing');
  startOngoingCallService(session);
  const endsAt = Date.parse(ack.call.createdAt) + ack.ringTimeoutMs;
  setDeadline(session, ringDeadlineMs(endsAt, ack.ringTimeoutMs, RING_SLACK_MS), () =>
    finish(session, 'MISSED'),
  );
}

/** Sends the invite, again if it was refused only because of an old call of this device. */
async function sendInvite(session: CallSession): Promise<CallInviteAck | null> {
  const { callId, conversationId, media } = session;
  const send = () => emitCall<CallInviteAck>('call.invite', { callId, conversationId, media });
  const ack = await send();
  const oldCallId = ack?.ok === false && ack.error === 'IN_CALL' && ack.existingCallId;
  if (!oldCallId || (await isCallInOtherTab())) return ack;
  // The page of the old call was closed or reloaded while offline.
  await emitCall('call.hangup', { callId: oldCallId });
  return isLive(session) ? send() : ack;
}

function handleRefusedInvite(
  session: CallSession,
  { error, existingCallId }: Extract<CallInviteAck, { ok: false }>,
) {
  if (error === 'IN_CALL') return abandonCall(alertAlreadyInCall);
  if (error !== 'GLARE' || !existingCallId) return finish(session, toEndReason(error));
  // The two users have called each other, and the server keeps the other call.
  teardown();
  const { conversationId, peer, media } = session;
  return answer(openSession({ callId: existingCallId, conversationId, peer, media, direction: 'incoming' }));
}

/** Abandons a call that failed on this side: it is not shown as ended, and not added to the log. */
function abandonCall(showAlert: () => void | Promise<void> = alertCallNotPlaced) {
  teardown();
  useCallStore.getState().reset();
  return showAlert();
}

const toEndReason = (error: string): CallEndReason =>
  error === 'BUSY' || error === 'UNREACHABLE' ? error : 'FAILED';

/** Returns another object once the account changes, or the app switches to or from the decoy chats. */
const getAccountScope = perAccountAndMode(() => ({}));

/** Calls the user with this number, or shows the number as busy. */
export async function dialPhoneNumber(phone: string, media: CallMedia) {
  if (getLiveCall()) return useCallStore.getState().set({ minimized: false });
  if (!isOnline()) return alertCallNotPlaced();
  const scope = getAccountScope();
  const canDial = () => useCallStore.getState().phase === 'idle' && getAccountScope() === scope;
  if (!canDial()) return;
  const result = await dialByPhone(phone).catch((error): DialByPhoneResult | null =>
    isRetriableRequestFailure(error) ? null : { ok: false, reason: 'BUSY' },
  );
  if (!canDial()) return;
  if (!result) return alertCallNotPlaced();
  if (!result.ok) return showBusyForUnreachableNumber(phone);
  const { id, avatarUrl } = result.peer;
  const name = getDisplayName(result.peer) || phone;
  await startCall(result.conversationId, { id, name, avatarUri: avatarUrl ?? null }, media);
}
