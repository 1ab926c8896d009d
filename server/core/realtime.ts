/**
 * Connections of the real-time channel: handshake, presence, typing. Outgoing events go through events.ts.
 * Feature modules handle client events much like requests:
 *
 *   export const callEvents: ClientEvents = {
 *     'call.cancel': (core, connection, payload) => { … },   // no result → {ok: true}, a refusal → BAD_REQUEST
 *   };
 */
import type { Server as HttpServer } from 'node:http';
import { type Socket, Server as SocketServer } from 'socket.io';
import { repeatKeyRequests } from './chat-keys.ts';
import type { Core } from './core.ts';
import { fail, HttpError } from './errors.ts';
import type { Connection } from './events.ts';
import { type Fields, isRecord, text } from './input.ts';
import {
  listVisibleOnlineUserIds,
  startTyping,
  stopTyping,
  updateLastSeen,
  updatePresence,
} from './presence.ts';
import { authenticate, touchDevice } from './tokens.ts';

/** Each handler returns the acknowledgement. Events it sends follow the acknowledgement. */
export type ClientEvents = Record<
  string,
  (core: Core, connection: Connection, payload: Fields) => object | undefined
>;

export function openRealtime(
  core: Core,
  server: HttpServer,
  clientOrigins: string[],
  clientEvents: ClientEvents,
) {
  const io = new SocketServer(server, { path: '/ws', serveClient: false, cors: { origin: clientOrigins } });
  io.use((socket, next) => {
    try {
      socket.data.connection = acceptConnection(core, socket);
      next();
    } catch (error) {
      next(error as Error);
    }
  });
  core.events.emit = (receivers, event, payload) => {
    io.to(receivers.map(({ id }) => id)).emit(event, payload);
  };
  io.on('connection', (socket) => {
    const connection: Connection = socket.data.connection;
    core.events.connections.add(connection);
    socket.on('disconnect', () => core.events.connections.delete(connection));
    if (connection.background) {
      handleClientEvents(core, socket, clientEvents);
      if (core.switches.backgroundConnections) socket.emit('connection.background', {});
    } else {
      handleClientEvents(core, socket, { ...PRESENCE_EVENTS, ...clientEvents });
      startPresence(core, socket, connection);
    }
    if (connection.deviceId) {
      core.directory.onDeviceConnected(connection.userId, connection.deviceId);
      repeatKeyRequests(core, connection.userId, connection.deviceId);
    }
  });
  // A suspended tab keeps its connection but sends no heartbeats.
  core.clock.every(10_000, () => {
    for (const userId of new Set([...core.events.connections].map((connection) => connection.userId))) {
      if (!core.events.isConnected(userId)) updatePresence(core, userId);
    }
  });
  return {
    /** Clients reconnect automatically once a server is available again. */
    close() {
      core.events.connections.clear();
      io.engine.close();
    },
  };
}

function acceptConnection(core: Core, socket: Socket): Connection {
  const { token, deviceId, background } = socket.handshake.auth;
  if (core.switches.updateRequired) throw fail(426, 'update required');
  if (typeof token !== 'string') throw fail(401, 'access token missing');
  const { account, session } = authenticate(core, token);
  if (deviceId && deviceId !== session.deviceId) {
    // After a new sign-in on a registered device, the session has no device until its first refresh.
    const isOwnDevice =
      session.deviceId === null &&
      core.db.one('SELECT 1 FROM devices WHERE id = ? AND userId = ?', String(deviceId), account.id);
    if (!isOwnDevice) throw fail(401, 'not the device of this session');
  }
  return {
    id: socket.id,
    userId: account.id,
    username: account.username,
    sessionId: session.id,
    deviceId: deviceId || session.deviceId,
    background: background === true,
    lastHeartbeatAt: Date.now(),
    close: () => socket.disconnect(true),
    drop: () => socket.conn.close(true),
  };
}

function handleClientEvents(core: Core, socket: Socket, events: ClientEvents) {
  const handleEvent = (event: string, payload: unknown) => {
    try {
      if (!Object.hasOwn(events, event)) throw fail(404, 'no such event');
      return events[event]!(core, socket.data.connection, isRecord(payload) ? payload : {}) ?? { ok: true };
    } catch (error) {
      if (!(error instanceof HttpError)) console.error(error);
      return { ok: false, error: 'BAD_REQUEST' };
    }
  };
  socket.onAny((event: string, ...values: unknown[]) => {
    const acknowledgement = handleEvent(event, values[0]);
    const acknowledge = values.at(-1);
    if (typeof acknowledge === 'function') acknowledge(acknowledgement);
  });
}

const PRESENCE_EVENTS: ClientEvents = {
  'presence.heartbeat': (core, connection) => {
    connection.lastHeartbeatAt = Date.now();
    recordActivity(core, connection);
    updatePresence(core, connection.userId);
    return undefined;
  },
  'typing.start': (core, { userId }, payload) => {
    if (!startTyping(core, userId, text(payload, 'conversationId'))) throw fail(403, 'may not write there');
    return undefined;
  },
  'typing.stop': (core, { userId }, payload) => {
    stopTyping(core, userId, text(payload, 'conversationId'));
    return undefined;
  },
};

function recordActivity(core: Core, { userId, deviceId }: Connection) {
  updateLastSeen(core, userId);
  if (deviceId) touchDevice(core, deviceId);
}

function startPresence(core: Core, socket: Socket, connection: Connection) {
  const { userId } = connection;
  socket.on('disconnect', () => {
    if (core.isClosed) return;
    stopTyping(core, userId);
    recordActivity(core, connection);
    updatePresence(core, userId);
  });
  recordActivity(core, connection);
  socket.emit('presence.snapshot', { onlineUserIds: listVisibleOnlineUserIds(core, userId) });
  updatePresence(core, userId);
}
