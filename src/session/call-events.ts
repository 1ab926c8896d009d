import type { ServerEvents } from '@/model/server-events';
import type { IncomingCallEvent } from '@/model/types/calls';
import { getAppState } from '@/platform/app-state';
import { cancelIncomingCall, isScreenOn, presentIncomingCall } from './native-push';
import { emitCallSilent, isBackgroundConnection } from './realtime';
import { onServerEvent } from './server-events';

/** How long a call rings if the server does not specify it. */
const DEFAULT_RING_MS = 45_000;

export interface CallEventHandlers {
  /** Not called while the phone's own call screen rings, as it does while the app is in the background. */
  onIncoming?(event: IncomingCallEvent): void;
  onRinging?(event: ServerEvents['call.ringing']): void;
  onAccepted?(event: ServerEvents['call.accepted']): void;
  onDeclined?(event: ServerEvents['call.declined']): void;
  onEnded?(event: ServerEvents['call.ended']): void;
  onSdp?(event: ServerEvents['call.sdp']): void;
  onIce?(event: ServerEvents['call.ice']): void;
  onStatusChanged?(event: ServerEvents['call.status_changed']): void;
  onMediaUpdate?(event: ServerEvents['call.media_update']): void;
  onOutgoingStarted?(event: ServerEvents['call.outgoing_started']): void;
}

let handlers: CallEventHandlers = {};

/** Replaces the previous handlers. */
export function setCallEventHandlers(next: CallEventHandlers) {
  handlers = next;
}

/** Calls that ring only on the phone's own call screen. No handler was notified of them. */
const nativelyPresentedCalls = new Set<string>();

const endedCalls = new Set<string>();

/**
 * Ignores a call that has ended on this device. Until the server knows, it makes the call ring again after
 * every reconnect.
 */
export const ignoreCall = (callId: string) => void endedCalls.add(callId);

function receiveIncomingCall(event: IncomingCallEvent) {
  if (endedCalls.has(event.call.id)) return;
  const isInForeground = !isBackgroundConnection() && getAppState() === 'active' && isScreenOn();
  if (!isInForeground && showNativeCallScreen(event)) nativelyPresentedCalls.add(event.call.id);
  else handlers.onIncoming?.(event);
}

/** Returns true if the phone's own call screen has taken over the ringing. */
export function showNativeCallScreen(event: IncomingCallEvent): boolean {
  const { call, caller } = event;
  const expiresAt = Date.parse(event.expiresAt);
  return presentIncomingCall({
    callId: call.id,
    conversationId: call.conversationId,
    callerId: caller.id,
    callerName: caller.displayName || caller.username || 'Неизвестный',
    callerAvatarUrl: caller.avatarUrl ?? null,
    media: call.media === 'VIDEO' ? 'VIDEO' : 'AUDIO',
    expiresAt: Number.isNaN(expiresAt) ? Date.now() + DEFAULT_RING_MS : expiresAt,
  });
}

function withdrawNativeCall(callId: string) {
  if (nativelyPresentedCalls.delete(callId)) cancelIncomingCall(callId);
}

onServerEvent('call.incoming', receiveIncomingCall);
onServerEvent('call.ringing', (event) => {
  // The user may have hung up before a stalled connection delivered the invitation to the server.
  if (endedCalls.has(event.callId)) emitCallSilent('call.cancel', { callId: event.callId });
  else handlers.onRinging?.(event);
});
onServerEvent('call.accepted', (event) => {
  // In the foreground, the user may have answered on the phone's own call screen, which then stays open.
  if (isBackgroundConnection()) withdrawNativeCall(event.callId);
  handlers.onAccepted?.(event);
});
onServerEvent('call.declined', (event) => {
  withdrawNativeCall(event.callId);
  handlers.onDeclined?.(event);
});
onServerEvent('call.ended', (event) => {
  withdrawNativeCall(event.callId);
  handlers.onEnded?.(event);
});
onServerEvent('call.sdp', (event) => handlers.onSdp?.(event));
onServerEvent('call.ice', (event) => handlers.onIce?.(event));
onServerEvent('call.status_changed', (event) => handlers.onStatusChanged?.(event));
onServerEvent('call.media_update', (event) => handlers.onMediaUpdate?.(event));
onServerEvent('call.outgoing_started', (event) => handlers.onOutgoingStarted?.(event));
