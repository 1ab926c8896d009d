/**
 * Ringing and active calls. They are kept in memory, so clients treat them as ended after a restart. Audio
 * and video go directly between the two devices; only the signalling passes through here.
 */
import type { CallEndReason, CallRecord } from '../../src/model/types/calls';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import type { Connection } from '../core/events.ts';
import { type Fields, flag, text, UUID_PATTERN } from '../core/input.ts';
import { perServer } from '../core/memory.ts';
import { onlineUserIds } from '../core/presence.ts';
import type { ClientEvents } from '../core/realtime.ts';
import { findCall, recordCall } from './calls-store.ts';
import { findChatAccess } from './chat-access.ts';
import { getPartnerId } from './chats.ts';
import { hasBlocked, isAllowed, summarizePeople } from './people-summaries.ts';

interface LiveCall {
  record: CallRecord;
  callerDeviceId: string;
  /** null while it rings. */
  calleeDeviceId: string | null;
  ringsUntil: number;
  /** Devices of the callee that have been notified. */
  notifiedDeviceIds: Set<string>;
  connectedAt: number | null;
  /** When each disconnected device of the call lost its connection. */
  disconnectedSince: Map<string, number>;
}

/** Enough for a device that loses its connection for 20 s and needs a moment to reconnect. */
const MAX_DISCONNECTED_MS = 30_000;
const CHECK_INTERVAL_MS = 250;
const MAX_SIGNAL_LENGTH = 65_536;
/** No relay is needed on a single machine. */
const ICE_CONFIG = { iceServers: [], iceTransportPolicy: 'all' };

const liveCalls = perServer(() => new Map<string, LiveCall>());
/** Events for disconnected devices. */
const pendingEvents = perServer(() => new Map<string, { event: string; payload: object; until: number }[]>());

// Timeouts of calls use real time, not the server's adjustable clock, because people are waiting for each
// other.

export const callEvents: ClientEvents = {
  'call.invite': (core, connection, payload) => {
    const callId = readCallId(payload);
    const conversationId = text(payload, 'conversationId');
    const media = text(payload, 'media', { pattern: /^(AUDIO|VIDEO)$/ }) as CallRecord['media'];
    const { userId: callerId, deviceId } = connection;
    const refuse = (error: string, existingCallId?: string) => ({ ok: false, error, existingCallId });
    if (liveCalls(core).has(callId) || findCall(core, callId)) return refuse('KNOWN_CALL');
    const chat = findChatAccess(core, conversationId, callerId)?.chat;
    const callee = chat?.kind === 'direct' && findAccount(core, getPartnerId(chat, callerId) ?? '');
    if (!deviceId || !callee || callee.isBot) return refuse('UNREACHABLE');

    const currentCall = findLiveCall(core, callerId);
    const isUnansweredIncoming = currentCall?.record.calleeId === callerId && !currentCall.calleeDeviceId;
    if (currentCall && !isUnansweredIncoming) {
      const isOnThisDevice = [currentCall.callerDeviceId, currentCall.calleeDeviceId].includes(deviceId);
      return refuse('IN_CALL', isOnThisDevice ? currentCall.record.id : undefined);
    }
    // The two are calling each other: the client accepts the existing call instead.
    if (currentCall?.record.callerId === callee.id) return refuse('GLARE', currentCall.record.id);

    const record: CallRecord = {
      id: callId,
      conversationId,
      callerId,
      calleeId: callee.id,
      media,
      transport: 'P2P',
      status: 'RINGING',
      endReason: null,
      durationSeconds: null,
      createdAt: core.clock.iso(),
      connectedAt: null,
      endedAt: null,
    };
    const obstacle = findObstacle(core, record, chat.spaceId);
    if (obstacle) {
      const isSecret = !core.directory.canWrite(conversationId, callerId);
      recordCall(core, { ...record, endReason: obstacle, endedAt: record.createdAt }, { isSecret });
      return refuse(obstacle);
    }
    // The incoming call is not displayed while the user starts another one, so its caller gets "busy".
    if (currentCall) endCall(core, currentCall, 'BUSY');
    const call: LiveCall = {
      record,
      callerDeviceId: deviceId,
      calleeDeviceId: null,
      ringsUntil: Date.now() + core.switches.ringMs,
      notifiedDeviceIds: new Set(),
      connectedAt: null,
      disconnectedSince: new Map(),
    };
    liveCalls(core).set(callId, call);
    for (const id of listDevicesToRing(core, record)) ring(core, call, id);
    return { ok: true, call: record, ringTimeoutMs: core.switches.ringMs, iceServers: ICE_CONFIG };
  },

  'call.accept': (core, connection, payload) => {
    const call = liveCalls(core).get(readCallId(payload));
    const { userId, deviceId } = connection;
    if (!call || !deviceId || call.record.calleeId !== userId || call.calleeDeviceId) {
      return { ok: false, error: 'ENDED' };
    }
    const callId = call.record.id;
    call.calleeDeviceId = deviceId;
    call.record.status = 'ACCEPTED';
    stopRinging(core, call, 'ANSWERED_ELSEWHERE', connection);
    sendOrQueue(core, call.callerDeviceId, 'call.accepted', { callId });
    return { ok: true, iceServers: ICE_CONFIG };
  },

  'call.decline': (core, connection, payload) => {
    const call = requireOwnCall(core, connection, payload);
    if (connection.userId !== call.record.calleeId) throw fail(403, 'only the callee can decline');
    endCall(core, call, 'DECLINED', connection);
    return undefined;
  },

  'call.cancel': (core, connection, payload) => {
    const call = requireOwnCall(core, connection, payload);
    endCall(core, call, call.connectedAt ? 'HANGUP' : 'CANCELLED', connection);
    return undefined;
  },

  'call.hangup': (core, connection, payload) => {
    const call = requireOwnCall(core, connection, payload);
    endCall(core, call, call.calleeDeviceId ? 'HANGUP' : 'CANCELLED', connection);
    return undefined;
  },

  'call.state': (core, connection, payload) => {
    const call = requireOwnCall(core, connection, payload);
    const status = text(payload, 'state', { pattern: /^(CONNECTED|RECONNECTING|FAILED)$/ });
    if (status === 'FAILED') {
      endCall(core, call, status, connection);
      return undefined;
    }
    if (!call.calleeDeviceId) throw fail(409, 'the call has not been answered');
    if (status === 'CONNECTED' && !call.connectedAt) {
      call.connectedAt = Date.now();
      Object.assign(call.record, { status, connectedAt: core.clock.iso() });
    }
    for (const deviceId of [call.callerDeviceId, call.calleeDeviceId]) {
      sendOrQueue(core, deviceId, 'call.status_changed', { callId: call.record.id, status });
    }
    return undefined;
  },

  'call.sdp': relay('call.sdp', (payload) => ({
    type: text(payload, 'type', { pattern: /^(offer|answer)$/ }),
    sdp: text(payload, 'sdp', { max: MAX_SIGNAL_LENGTH }),
  })),

  'call.ice': relay('call.ice', ({ candidate }) => {
    if (JSON.stringify(candidate ?? null).length > MAX_SIGNAL_LENGTH) throw fail(413, 'too long');
    return { candidate };
  }),

  'call.media_update': relay('call.media_update', (payload) => ({
    audioEnabled: flag(payload, 'audioEnabled'),
    videoEnabled: flag(payload, 'videoEnabled'),
  })),
};

/** Ends unanswered and abandoned calls, and sends reconnecting devices what they missed. */
export function startCallMonitoring(core: Core) {
  core.directory.onDeviceConnected = (userId, deviceId) => {
    for (const { event, payload } of pendingEvents(core).get(deviceId) ?? []) {
      core.events.sendToDevice(deviceId, event, payload);
    }
    pendingEvents(core).delete(deviceId);
    const call = findLiveCall(core, userId);
    if (call && !call.calleeDeviceId && listDevicesToRing(core, call.record).has(deviceId)) {
      ring(core, call, deviceId);
    }
  };
  core.clock.every(CHECK_INTERVAL_MS, () => {
    const now = Date.now();
    for (const call of liveCalls(core).values()) {
      trackDisconnections(core, call, now);
      if (!call.calleeDeviceId && call.ringsUntil <= now) endCall(core, call, 'MISSED');
      else if (isAbandoned(core, call, now)) endCall(core, call, 'FAILED');
    }
    for (const [deviceId, events] of pendingEvents(core)) {
      if (events.every(({ until }) => until <= now)) pendingEvents(core).delete(deviceId);
    }
  });
}

/** Returns a ringing or active call in the form the API uses. */
export function findLiveRecord(core: Core, callId: string) {
  return liveCalls(core).get(callId)?.record;
}

const readCallId = (payload: Fields) => text(payload, 'callId', { pattern: UUID_PATTERN });

function findLiveCall(core: Core, userId: string) {
  return [...liveCalls(core).values()].find(
    ({ record }) => record.callerId === userId || record.calleeId === userId,
  );
}

/** Returns the reason why the callee cannot be called now, or null. */
function findObstacle(core: Core, record: CallRecord, spaceId: string) {
  const { callerId, calleeId } = record;
  const isCallAllowed =
    isAllowed(core, 'calls', calleeId, callerId, spaceId) && !hasBlocked(core, callerId, calleeId);
  if (!isCallAllowed) return 'UNREACHABLE';
  if (findLiveCall(core, calleeId)) return 'BUSY';
  // A user who is just reconnecting is notified once they are back.
  const isReachable = listDevicesToRing(core, record).size > 0 || onlineUserIds(core).has(calleeId);
  return isReachable ? null : 'UNREACHABLE';
}

/** Returns the callee's connected devices that show the chat. */
function listDevicesToRing(core: Core, { calleeId, conversationId }: CallRecord) {
  const deviceIds = new Set<string>();
  for (const { userId, deviceId } of core.events.connections) {
    if (userId === calleeId && deviceId) deviceIds.add(deviceId);
  }
  for (const deviceId of core.directory.hidingDeviceIds(conversationId)) deviceIds.delete(deviceId);
  return deviceIds;
}

function requireOwnCall(core: Core, connection: Connection, payload: Fields) {
  const call = liveCalls(core).get(readCallId(payload));
  if (!call || !canControl(connection, call)) throw fail(404, 'no such call on this device');
  return call;
}

/** While it rings, every device of the callee may control the call. */
function canControl({ userId, deviceId }: Connection, { record, callerDeviceId, calleeDeviceId }: LiveCall) {
  if (userId === record.callerId) return deviceId === callerDeviceId;
  return userId === record.calleeId && (!calleeDeviceId || deviceId === calleeDeviceId);
}

/** Returns a handler that passes the event on to the other device of the call. */
function relay(event: string, readPayload: (payload: Fields) => object): ClientEvents[string] {
  return (core, connection, payload) => {
    const call = requireOwnCall(core, connection, payload);
    if (!call.calleeDeviceId) throw fail(409, 'the call has not been answered');
    const isCaller = connection.userId === call.record.callerId;
    const deviceId = isCaller ? call.calleeDeviceId : call.callerDeviceId;
    sendOrQueue(core, deviceId, event, { callId: call.record.id, ...readPayload(payload) });
    return undefined;
  };
}

/** Sends the event now, or when the device reconnects shortly. */
function sendOrQueue(core: Core, deviceId: string, event: string, payload: object) {
  if (isConnected(core, deviceId)) {
    core.events.sendToDevice(deviceId, event, payload);
    return;
  }
  const events = pendingEvents(core).get(deviceId) ?? [];
  pendingEvents(core).set(deviceId, [...events, { event, payload, until: Date.now() + MAX_DISCONNECTED_MS }]);
}

function isConnected(core: Core, deviceId: string) {
  return [...core.events.connections].some((connection) => connection.deviceId === deviceId);
}

const isSignedIn = (core: Core, deviceId: string) =>
  core.db.one('SELECT 1 FROM devices WHERE id = ?', deviceId) !== undefined;

function ring(core: Core, call: LiveCall, deviceId: string) {
  const { record, ringsUntil, callerDeviceId, notifiedDeviceIds } = call;
  const person = summarizePeople(core, record.calleeId, [record.callerId]).get(record.callerId)!;
  const { id, displayName, username, avatarUrl } = person;
  core.events.sendToDevice(deviceId, 'call.incoming', {
    call: { ...record },
    caller: { id, displayName, username, avatarUrl },
    expiresAt: core.clock.iso(ringsUntil - Date.now()),
  });
  if (notifiedDeviceIds.size === 0) sendOrQueue(core, callerDeviceId, 'call.ringing', { callId: record.id });
  notifiedDeviceIds.add(deviceId);
}

/** Notifies every connection of the callee except one, and devices that rang but are disconnected now. */
function stopRinging(
  core: Core,
  { record, notifiedDeviceIds }: LiveCall,
  reason: CallEndReason,
  exceptConnection?: Connection,
) {
  const payload = { callId: record.id, reason };
  core.events.sendToAccount(record.calleeId, 'call.ended', payload, { exceptConnection });
  for (const deviceId of notifiedDeviceIds)
    if (!isConnected(core, deviceId)) sendOrQueue(core, deviceId, 'call.ended', payload);
}

function trackDisconnections(
  core: Core,
  { callerDeviceId, calleeDeviceId, disconnectedSince }: LiveCall,
  now: number,
) {
  for (const deviceId of [callerDeviceId, calleeDeviceId]) {
    if (!deviceId) continue;
    if (isConnected(core, deviceId)) disconnectedSince.delete(deviceId);
    else if (!disconnectedSince.has(deviceId)) disconnectedSince.set(deviceId, now);
  }
}

/** Returns whether one of the call's devices was signed out or has been disconnected for too long. */
function isAbandoned(core: Core, { disconnectedSince }: LiveCall, now: number) {
  return [...disconnectedSince].some(
    ([deviceId, since]) => since + MAX_DISCONNECTED_MS <= now || !isSignedIn(core, deviceId),
  );
}

/** Ends a call. The side that ended it is not notified; after a timeout both are. */
function endCall(core: Core, call: LiveCall, reason: CallEndReason, endedBy?: Connection) {
  const { record, connectedAt, callerDeviceId, calleeDeviceId } = call;
  const callId = record.id;
  liveCalls(core).delete(callId);
  if (endedBy?.userId !== record.callerId) {
    const event = reason === 'DECLINED' ? 'call.declined' : 'call.ended';
    sendOrQueue(core, callerDeviceId, event, reason === 'DECLINED' ? { callId } : { callId, reason });
  }
  if (!calleeDeviceId) {
    stopRinging(core, call, reason, endedBy);
  } else if (endedBy?.userId !== record.calleeId) {
    sendOrQueue(core, calleeDeviceId, 'call.ended', { callId, reason });
  }
  recordCall(core, {
    ...record,
    endReason: reason,
    durationSeconds: connectedAt && Math.round((Date.now() - connectedAt) / 1000),
    endedAt: core.clock.iso(),
  });
}
