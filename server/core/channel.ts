/** The real-time channel's connections: handshake, presence, typing. What is sent goes through events.ts. */
import type { Server as HttpServer } from 'node:http';
import { type Socket, Server as SocketServer } from 'socket.io';
import type { Core } from './core.ts';
import { fail } from './errors.ts';
import type { Connection } from './events.ts';
import { isRecord } from './input.ts';
import { onlineFor, presenceChanged, startTyping, stopTyping, wasSeen } from './presence.ts';
import { authenticate, touchDevice } from './tokens.ts';

export function openChannel(core: Core, server: HttpServer, clientOrigins: string[]) {
  const io = new SocketServer(server, { path: '/ws', serveClient: false, cors: { origin: clientOrigins } });
  io.use((socket, next) => {
    try {
      socket.data.connection = acceptConnection(core, socket);
      next();
    } catch (error) {
      next(error as Error);
    }
  });
  io.on('connection', (socket) => {
    const connection: Connection = socket.data.connection;
    core.events.connections.add(connection);
    socket.on('disconnect', () => core.events.connections.delete(connection));
    if (connection.background) {
      if (core.switches.backgroundConnections) connection.emit('connection.background', {});
    } else {
      serveRegular(core, socket, connection);
    }
  });
  // A tab that was put to sleep keeps its connection but sends no heartbeat.
  core.clock.every(10_000, () => {
    for (const userId of new Set([...core.events.connections].map((connection) => connection.userId))) {
      if (!core.events.isConnected(userId)) presenceChanged(core, userId);
    }
  });
  return {
    /** Clients come back by themselves when a server is there again. */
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
    const isOwn =
      session.deviceId === null &&
      core.db.one('SELECT 1 FROM devices WHERE id = ? AND userId = ?', String(deviceId), account.id);
    if (!isOwn) throw fail(401, 'not the device of this session');
  }
  return {
    userId: account.id,
    username: account.username,
    sessionId: session.id,
    deviceId: deviceId || session.deviceId,
    background: background === true,
    heardAt: Date.now(),
    emit: (event, payload) => socket.emit(event, payload),
    close: () => socket.disconnect(true),
    drop: () => socket.conn.close(true),
  };
}

function serveRegular(core: Core, socket: Socket, connection: Connection) {
  const { userId } = connection;
  const seen = () => {
    wasSeen(core, userId);
    if (connection.deviceId) touchDevice(core, connection.deviceId);
  };
  const chatOf = (payload: unknown) =>
    isRecord(payload) && typeof payload.conversationId === 'string' && payload.conversationId;
  /** Each tells whether it understood the payload. */
  const handlers: Record<string, (payload: unknown) => boolean> = {
    'presence.heartbeat': () => {
      connection.heardAt = Date.now();
      seen();
      presenceChanged(core, userId);
      return true;
    },
    'typing.start': (payload) => {
      const conversationId = chatOf(payload);
      return !!conversationId && startTyping(core, userId, conversationId);
    },
    'typing.stop': (payload) => {
      const conversationId = chatOf(payload);
      if (conversationId) stopTyping(core, userId, conversationId);
      return !!conversationId;
    },
  };

  socket.onAny((event: string, ...values: unknown[]) => {
    const acknowledge = values.at(-1);
    const isDone = Object.hasOwn(handlers, event) && handlers[event]!(values[0]);
    if (typeof acknowledge === 'function') {
      acknowledge(isDone ? { ok: true } : { ok: false, error: 'BAD_REQUEST' });
    }
  });
  socket.on('disconnect', () => {
    if (core.isClosed) return;
    stopTyping(core, userId);
    seen();
    presenceChanged(core, userId);
  });

  seen();
  connection.emit('presence.snapshot', { onlineUserIds: onlineFor(core, userId) });
  presenceChanged(core, userId);
}
