import type { CallAcceptAck, IncomingCallEvent } from '@/model/types/calls';
import { acquireCallLock, silenceTabs } from '@/platform/calls-in-tabs';
import { dismissIncomingCall } from '@/session/native-push';
import { dismissCallNotification, notifyIncomingCall } from '@/session/notifications';
import { emitCall, ensureSocketConnected } from '@/session/realtime';
import { isAppInView } from '@/store/message-store';
import { startRingtone } from '../call-audio';
import { captureCallMedia, ensureCallsSupported } from './call-capture';
import {
  createPeerConnection,
  fail,
  failCallOnError,
  startConnecting,
  startOngoingCallService,
} from './call-connection';
import {
  type CallSession,
  finish,
  getLiveCall,
  isLive,
  openSession,
  sendCallEnd,
  setCallPhase,
  setDeadline,
  stopRinging,
} from './call-session';
import { ringDeadlineMs } from './ring-deadline';

/** If the server does not end an unanswered call, ringing stops this long after its deadline. */
const RING_SLACK_MS = 2000;

export function handleIncoming(event: IncomingCallEvent) {
  if (getLiveCall()) return;
  const { call, caller } = event;
  const session = openSession(
    {
      callId: call.id,
      conversationId: call.conversationId,
      peer: {
        id: caller.id,
        name: caller.displayName ?? caller.username ?? 'Неизвестный',
        avatarUri: caller.avatarUrl,
      },
      media: call.media,
      direction: 'incoming',
    },
    event,
  );
  const expiresAt = Date.parse(event.expiresAt);
  const ringTimeoutMs = expiresAt - Date.parse(call.createdAt);
  setDeadline(session, ringDeadlineMs(expiresAt, ringTimeoutMs, RING_SLACK_MS), () => {
    if (session.phase === 'incoming') finish(session, 'MISSED');
  });
  dismissIncomingCall();
  startRingtone(call.id);
  if (!isAppInView()) {
    const text = call.media === 'VIDEO' ? 'Входящий видеозвонок' : 'Входящий аудиозвонок';
    void notifyIncomingCall(call.id, session.peer.name, text).then(() => {
      const hasStoppedRinging = !session.ringingEvent;
      if (hasStoppedRinging) void dismissCallNotification(call.id);
    });
  }
}

export async function acceptCall() {
  const session = getLiveCall();
  if (session?.phase === 'incoming' && ensureCallsSupported()) await answer(session);
}

/**
 * Also used when two users call each other at the same time: the server keeps one of the calls, and whoever
 * placed the other answers it.
 */
export async function answer(session: CallSession) {
  stopRinging(session);
  silenceTabs(session.callId);
  acquireCallLock();
  setCallPhase(session, 'connecting');
  await failCallOnError(session, () => connectToCaller(session));
}

async function connectToCaller(session: CallSession) {
  const { callId } = session;
  if (!(await captureCallMedia(session))) {
    if (isLive(session)) declineCall();
    return;
  }
  if (!(await ensureSocketConnected())) return finish(session, 'FAILED');
  if (!isLive(session)) return;

  const ack = await emitCall<CallAcceptAck>('call.accept', { callId });
  if (!isLive(session)) return;
  if (!ack) return fail(session); // the server may consider it answered, and the caller would keep waiting
  if (!ack.ok) return finish(session, 'FAILED');
  createPeerConnection(session, ack.iceServers);
  startConnecting(session);
  startOngoingCallService(session);
}

export function declineCall(callId = getLiveCall()?.callId) {
  if (!callId) return;
  silenceTabs(callId);
  const session = getLiveCall();
  if (session?.callId === callId) finish(session, 'DECLINED');
  // The phone's native call screen also rings while the socket is closed.
  void ensureSocketConnected().then(() => sendCallEnd('call.decline', { callId }));
}
