import type { CallAcceptAck, IncomingCallEvent } from '@/model/types/calls';
import { keepCallInTab, silenceTabs } from '@/platform/calls-in-tabs';
import { dismissIncomingCall } from '@/session/native-push';
import { dismissCallNotification, notifyIncomingCall } from '@/session/notifications';
import { emitCall, ensureSocketConnected } from '@/session/realtime';
import { isAppInView } from '@/store/message-store';
import { startRingtone } from '../call-audio';
import { beginTalking, checkCalls } from './call-capture';
import {
  beginConnecting,
  createPeerConnection,
  fail,
  orFail,
  startOngoingCallService,
} from './call-connection';
import {
  type CallSession,
  finish,
  isLive,
  liveCall,
  openSession,
  setDeadline,
  showPhase,
  stopRinging,
  tellEnd,
} from './call-session';
import { ringDeadlineMs } from './ring-deadline';

const SLACK_MS = 2000;

export function handleIncoming(event: IncomingCallEvent) {
  if (liveCall()) return;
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
  const windowMs = expiresAt - Date.parse(call.createdAt);
  setDeadline(session, ringDeadlineMs(expiresAt, windowMs, SLACK_MS), () => {
    if (session.phase === 'incoming') finish(session, 'MISSED');
  });
  dismissIncomingCall();
  startRingtone(call.id);
  if (!isAppInView()) {
    const text = call.media === 'VIDEO' ? 'Входящий видеозвонок' : 'Входящий аудиозвонок';
    void notifyIncomingCall(call.id, session.peer.name, text).then(() => {
      if (!session.ringing) void dismissCallNotification(call.id);
    });
  }
}

export async function acceptCall() {
  const session = liveCall();
  if (session?.phase === 'incoming' && checkCalls()) await answer(session);
}

/**
 * Also used when two users call each other at the same time: the server keeps one of the calls, and whoever
 * placed the other answers it.
 */
export async function answer(session: CallSession) {
  stopRinging(session);
  silenceTabs(session.callId);
  keepCallInTab();
  showPhase(session, 'connecting');
  await orFail(session, () => accept(session));
}

async function accept(session: CallSession) {
  const { callId } = session;
  if (!(await beginTalking(session))) {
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
  beginConnecting(session);
  startOngoingCallService(session);
}

export function declineCall(callId = liveCall()?.callId) {
  if (!callId) return;
  silenceTabs(callId);
  const session = liveCall();
  if (session?.callId === callId) finish(session, 'DECLINED');
  // The phone's native call screen also rings while the socket is closed.
  void ensureSocketConnected().then(() => tellEnd('call.decline', { callId }));
}
