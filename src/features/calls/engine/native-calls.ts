import { getCall } from '@/api/calls-api';
import { serverNow } from '@/core/clock';
import { isDecoyMode, onDecoyModeChange } from '@/core/current-account';
import type { CallRecord, IncomingCallEvent } from '@/model/types/calls';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { onOngoingCallPress } from '@/platform/ongoing-call';
import { showNativeCallScreen } from '@/session/call-events';
import {
  addCallActionListener,
  addIncomingCallListener,
  addScreenStateListener,
  consumePendingCall,
  consumeReturnToCall,
  dismissIncomingCall,
  isCallSessionAvailable,
  type NativeIncomingCall,
  setCallHandledInApp,
} from '@/session/native-push';
import { useAuthStore } from '@/store/auth-store';
import { useCallStore } from '@/store/call-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { startRingtone, stopRingtone } from '../call-audio';
import { acceptCall, declineCall, handleIncoming } from './answering-calls';
import { finish, getLiveCall } from './call-session';
import { hangUp } from './hanging-up';

/*
 * While the app is in the background, the phone rings with its native call screen. A ringing call moves
 * between the two, and actions on the native screen are handled here.
 */

export function attachNativeCallHandlers() {
  const returnToCall = () => {
    const { phase, set } = useCallStore.getState();
    if (phase !== 'idle') set({ minimized: false });
  };
  onOngoingCallPress(returnToCall);
  if (!isCallSessionAvailable) return;
  onDecoyModeChange(dismissIncomingCall); // it may be ringing for a call that the app does not know about
  addIncomingCallListener((call) => {
    if (isDecoyMode()) return dismissIncomingCall();
    if (getLiveCall()?.callId !== call.callId) handleIncoming(nativeIncomingEvent(call));
    if (call.action) void handleAction(call.callId, call.action);
  });
  addCallActionListener(({ callId, action }) => void handleAction(callId, action));

  /** The phone may be locked with the app in the foreground. */
  let isPhoneLocked = false;
  addScreenStateListener((isOn, isUnlocked) => {
    isPhoneLocked = !isOn || !isUnlocked;
    if (!isOn) handOffRingingCall('background');
    else if (!isPhoneLocked && getAppState() === 'active') handOffRingingCall('active');
  });
  onAppStateChange((state) => {
    if (state === 'background' || (state === 'active' && !isPhoneLocked)) handOffRingingCall(state);
    if (state === 'active' && consumeReturnToCall()) returnToCall();
  });
}

async function handleAction(callId: string, action: string) {
  const isCurrentCall = getLiveCall()?.callId === callId;
  if (action === 'answer') {
    if (isCurrentCall || (await adoptCall(callId))) await acceptCall();
  } else if (action === 'hangup') {
    if (isCurrentCall) hangUp();
  } else if (action === 'cancelled') {
    if (isCurrentCall) finish(getLiveCall()!, 'CANCELLED');
  } else {
    declineCall(callId);
  }
}

/** Takes over a call that rang only on the native screen, possibly during another call. */
async function adoptCall(callId: string): Promise<boolean> {
  const call = await fetchCallIfAlive(callId);
  if (!call) {
    dismissIncomingCall();
    return false;
  }
  const current = getLiveCall();
  if (current?.callId !== callId) {
    if (current?.phase === 'incoming') declineCall();
    else hangUp();
    handleIncoming({ call, caller: findCaller(call), expiresAt: '' });
  }
  return getLiveCall()?.callId === callId;
}

function findCaller({ callerId, conversationId }: CallRecord): IncomingCallEvent['caller'] {
  const { conversations } = useConversationListStore.getState();
  const chat = conversations.find((entry) => entry.conversationId === conversationId);
  return {
    id: callerId,
    displayName: chat?.participantDisplayName ?? null,
    username: chat?.participantUsername ?? null,
    avatarUrl: chat?.participantAvatarUrl ?? null,
  };
}

async function fetchCallIfAlive(callId: string): Promise<CallRecord | null> {
  const call = await getCall(callId).catch(() => null);
  return call?.status === 'ENDED' ? null : call;
}

/** Handles a call that was answered or declined before the app started. */
export async function restorePendingNativeCall() {
  const pending = consumePendingCall();
  if (!pending?.call) return;
  const { callId, expiresAt } = pending.call;
  const call = (await isSignedIn()) ? await fetchCallIfAlive(callId) : null;
  if (!call) return dismissIncomingCall();
  const { caller } = nativeIncomingEvent(pending.call);
  handleIncoming({ call, caller, expiresAt: toIsoTime(expiresAt) });
  if (pending.action === 'answer' || pending.action === 'decline') await handleAction(callId, pending.action);
}

/** Resolves once the stored session has been read. */
function isSignedIn(): Promise<boolean> {
  return new Promise((resolve) => {
    const handleStatus = ({ status }: { status: string }) => {
      if (status === 'bootstrapping') return;
      unsubscribe();
      resolve(status === 'authenticated');
    };
    const unsubscribe = useAuthStore.subscribe(handleStatus);
    handleStatus(useAuthStore.getState());
  });
}

function nativeIncomingEvent(nativeCall: NativeIncomingCall): IncomingCallEvent {
  const { callId, conversationId, callerId, callerName, callerAvatarUrl, media, expiresAt } = nativeCall;
  return {
    call: {
      id: callId,
      conversationId,
      callerId,
      calleeId: '',
      media,
      transport: 'P2P',
      status: 'RINGING',
      endReason: null,
      durationSeconds: null,
      createdAt: new Date(serverNow()).toISOString(),
      connectedAt: null,
      endedAt: null,
    },
    caller: { id: callerId, username: null, displayName: callerName, avatarUrl: callerAvatarUrl || null },
    expiresAt: toIsoTime(expiresAt),
  };
}

/** Returns an empty string for an invalid time. */
function toIsoTime(time: number | string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString();
}

/**
 * Moves a ringing call to the native call screen when the app goes to the background or the screen turns off,
 * and back into the app once it is visible again.
 */
function handOffRingingCall(state: 'background' | 'active') {
  const session = getLiveCall();
  const shouldHandOver = state === 'background';
  if (!session?.ringingEvent || session.isHandedOver === shouldHandOver) return;
  if (shouldHandOver) {
    stopRingtone();
    setCallHandledInApp(null);
    session.isHandedOver = showNativeCallScreen(session.ringingEvent);
    if (session.isHandedOver) return;
  } else {
    session.isHandedOver = false;
    dismissIncomingCall();
  }
  setCallHandledInApp(session.callId);
  startRingtone(session.callId);
}
