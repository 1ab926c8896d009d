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

const SLACK_MS = 3000;
const LINE_MS = 6000;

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
const isServerThere = () =>
  apiClient.get('/app-version', { timeoutMs: LINE_MS }).then(
    () => true,
    (error) => error instanceof ApiError,
  );

/** Waits until a device that has just signed in is registered: the server takes no calls from others. */
const isDeviceKnown = () =>
  ensureDeviceIdentified().then(
    () => true,
    () => false,
  );

async function invite(session: CallSession) {
  const { callId, conversationId, media } = session;
  const isThere = isServerThere(); // runs while the microphone starts
  if (!(await captureCallMedia(session))) return finish(session, 'FAILED');
  if (isDecoyMode()) return finish(session, 'UNREACHABLE');
  const isConnected = (await isThere) && (await isDeviceKnown()) && (await ensureSocketConnected());
  if (!isLive(session)) return;
  if (!isConnected) return giveUp();

  const ask = () => emitCall<CallInviteAck>('call.invite', { callId, conversationId, media });
  let ack = await ask();
  if (ack?.ok === false && ack.error === 'IN_CALL' && ack.existingCallId && !(await isCallInOtherTab())) {
    // A call of this device whose page was closed or reloaded while offline.
    await emitCall('call.hangup', { callId: ack.existingCallId });
    if (isLive(session)) ack = await ask();
  }
  if (!isLive(session)) return;
  if (!ack) {
    sendCallEnd('call.cancel', { callId }); // the other side may be ringing all the same
    return giveUp();
  }
  if (!ack.ok) {
    if (ack.error === 'IN_CALL') return giveUp(alertAlreadyInCall);
    if (ack.error !== 'GLARE' || !ack.existingCallId) return finish(session, reasonOf(ack.error));
    // The two users have called each other, and the other call stands.
    teardown();
    const { peer } = session;
    return answer(
      openSession({ callId: ack.existingCallId, conversationId, peer, media, direction: 'incoming' }),
    );
  }

  acquireCallLock();
  createPeerConnection(session, ack.iceServers);
  startRingback(useCallStore.getState().audioRoute);
  setCallPhase(session, 'outgoing');
  startOngoingCallService(session);
  const endsAt = Date.parse(ack.call.createdAt) + ack.ringTimeoutMs;
  setDeadline(session, ringDeadlineMs(endsAt, ack.ringTimeoutMs, SLACK_MS), () => finish(session, 'MISSED'));
}

/** Abandons a call that failed on this side: it is not shown as ended, and not added to the log. */
function giveUp(tell: () => void | Promise<void> = alertCallNotPlaced) {
  teardown();
  useCallStore.getState().reset();
  return tell();
}

const reasonOf = (error: string): CallEndReason =>
  error === 'BUSY' || error === 'UNREACHABLE' ? error : 'FAILED';

const currentWorld = perAccountAndMode(() => ({}));

/** Calls the user with this number, or shows the number as busy. */
export async function dialPhoneNumber(phone: string, media: CallMedia) {
  if (getLiveCall()) return useCallStore.getState().set({ minimized: false });
  if (!isOnline()) return alertCallNotPlaced();
  const world = currentWorld();
  const isPossible = () => useCallStore.getState().phase === 'idle' && currentWorld() === world;
  if (!isPossible()) return;
  const found = await dialByPhone(phone).catch((error): DialByPhoneResult | null =>
    isRetriableRequestFailure(error) ? null : { ok: false, reason: 'BUSY' },
  );
  if (!isPossible()) return;
  if (!found) return alertCallNotPlaced();
  if (!found.ok) return showBusyForUnreachableNumber(phone);
  const { id, avatarUrl } = found.peer;
  const name = getDisplayName(found.peer) || phone;
  await startCall(found.conversationId, { id, name, avatarUri: avatarUrl ?? null }, media);
}
