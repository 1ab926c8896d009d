import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Server, type Socket } from 'socket.io';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { setAppStateForTest } from '@/platform/app-state.node';
import { setOnlineForTest } from '@/platform/network.node';
import { settings } from '@/settings';
import { useBotDraftStore } from '@/store/bot-draft-store';
import { usePresenceStore } from '@/store/presence-store';
import { useTypingStore } from '@/store/typing-store';
import { setUnauthorizedHandler } from './api-client';
import { setCallEventHandlers } from './call-events';
import * as realtime from './realtime';
import * as events from './realtime-events';
import { setAccessToken } from './secure-vault';
import { onChannelEvent } from './server-events';

const http = createServer();
const server = new Server(http, { path: '/ws' });
let connections: Socket[] = [];
let refusals = 0;

server.use((socket, next) => {
  if (socket.handshake.auth.token === 'good') return next();
  refusals++;
  next(new Error('unauthorized'));
});
server.on('connection', (socket) => void connections.push(socket));

const isConnected = () => usePresenceStore.getState().isSocketConnected;
const latestConnection = () => connections.at(-1)!;
const waitForConnections = (count: number) =>
  vi.waitFor(() => {
    expect(connections).toHaveLength(count);
    expect(isConnected()).toBe(true);
  });
/** Waits long enough for another connection attempt, however busy the machine is. */
async function waitForFurtherAttempts() {
  for (let times = 0; times < 30; times++) {
    await (await fetch(`${settings.apiBaseUrl}/ws/?EIO=4&transport=polling`)).text();
  }
}

beforeAll(async () => {
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve));
  settings.apiBaseUrl = `http://127.0.0.1:${(http.address() as AddressInfo).port}`;
});
beforeEach(async () => {
  connections = [];
  refusals = 0;
  await setAccessToken('good');
  setAppStateForTest('active');
});
afterEach(() => {
  vi.useRealTimers();
  realtime.disconnectPresenceSocket();
});
afterAll(() => void server.close());

test('there is only one connection, however often it is requested', async () => {
  realtime.connectPresenceSocket();
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  expect(latestConnection().handshake.auth).toEqual({ token: 'good', deviceId: '' });
  await waitForFurtherAttempts();
  expect(connections).toHaveLength(1);
});

test('the channel reports every sign of life from the server', async () => {
  const { opts } = server.engine;
  const { pingInterval } = opts;
  opts.pingInterval = 20;
  const listener = vi.fn();
  const unsubscribe = onChannelEvent('alive', listener);
  realtime.connectPresenceSocket();
  await vi.waitFor(() => expect(listener.mock.calls.length).toBeGreaterThan(1));
  unsubscribe();
  opts.pingInterval = pingInterval;
});

test('the channel falls back to polling if WebSockets are blocked', async () => {
  const originalUrl = settings.apiBaseUrl;
  const { opts } = server.engine;
  settings.apiBaseUrl += '/api';
  opts.transports = ['polling'];
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  expect(latestConnection().conn.transport.name).toBe('polling');
  settings.apiBaseUrl = originalUrl;
  opts.transports = ['polling', 'websocket'];
});

test('a rejected token is refreshed once, and the channel reconnects with the new one', async () => {
  await setAccessToken('old');
  const refresh = vi.fn(async () => {
    await setAccessToken('good');
    realtime.reconnectPresenceSocket(); // as the session does after every refresh
    return true;
  });
  setUnauthorizedHandler(refresh);
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  await waitForFurtherAttempts();
  expect([refresh.mock.calls.length, refusals, connections.length]).toEqual([1, 1, 1]);
});

test('a token that cannot be refreshed is not tried over and over', async () => {
  await setAccessToken('old');
  const refresh = vi.fn(async () => false);
  setUnauthorizedHandler(refresh);
  realtime.connectPresenceSocket();
  await vi.waitFor(() => expect(refresh).toHaveBeenCalled());
  await waitForFurtherAttempts();
  expect([refresh.mock.calls.length, refusals]).toEqual([1, 1]);
  expect(await realtime.ensureSocketConnected(100)).toBe(false);
});

test('a server that rejects every token does not cause endless refreshes', async () => {
  await setAccessToken('old');
  const refresh = vi.fn(async () => {
    realtime.reconnectPresenceSocket(); // as the session does after every refresh
    return true;
  });
  setUnauthorizedHandler(refresh);
  realtime.connectPresenceSocket();
  await vi.waitFor(() => expect(refusals).toBe(2));
  await waitForFurtherAttempts();
  expect([refresh.mock.calls.length, refusals]).toEqual([1, 2]);
});

test('a token that could not be refreshed is tried again with the next heartbeat', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await setAccessToken('old');
  setUnauthorizedHandler(async () => false);
  realtime.connectPresenceSocket();
  await vi.waitFor(() => expect(refusals).toBe(1));
  await waitForFurtherAttempts();
  setUnauthorizedHandler(async () => setAccessToken('good').then(() => true));
  vi.advanceTimersByTime(20_000);
  await waitForConnections(1);
});

test('a channel that the server keeps closing reconnects twice, and then with the next heartbeat', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  setUnauthorizedHandler(async () => true);
  const close = (socket: Socket) => void socket.disconnect();
  server.on('connection', close);
  realtime.connectPresenceSocket();
  await vi.waitFor(() => expect(connections).toHaveLength(3));
  await waitForFurtherAttempts();
  expect(connections).toHaveLength(3);
  vi.advanceTimersByTime(20_000);
  await vi.waitFor(() => expect(connections).toHaveLength(6));
  server.off('connection', close);
});

test('the channel reconnects as soon as the network is back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }); // the client library's own delay never ends
  const { opts } = server.engine;
  setUnauthorizedHandler(async () => false);
  await new Promise<void>((resolve) => {
    opts.allowRequest = ({ url }, respond) => {
      respond('no way through', false);
      if (url?.includes('polling')) resolve(); // its second and last attempt
    };
    realtime.connectPresenceSocket();
  });
  opts.allowRequest = undefined;
  const connected = new Promise((resolve) => server.once('connection', resolve));
  setOnlineForTest(true);
  await connected;
});

test('leaving the decoy chats reconnects the channel to get the current state', async () => {
  setDecoyMode(true);
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  setDecoyMode(false);
  await waitForConnections(2);
});

test('after some time offline, an expired token is refreshed immediately', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { opts } = server.engine;
  let failures = 0;
  opts.allowRequest = (_request, respond) => {
    failures++;
    respond('no way through', false);
  };
  await setAccessToken('old');
  setUnauthorizedHandler(async () => false);
  realtime.connectPresenceSocket();
  await vi.waitFor(() => expect(failures).toBeGreaterThan(1));
  opts.allowRequest = undefined;
  setUnauthorizedHandler(async () => setAccessToken('good').then(() => true));
  vi.advanceTimersByTime(5000); // the client library's own delay
  await waitForConnections(1);
  expect(refusals).toBeLessThan(2);
});

test('the channel closes 3 seconds after the app goes to the background, unless a call keeps it open', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  setAppStateForTest('background');
  vi.advanceTimersByTime(2900);
  setAppStateForTest('active');
  realtime.holdSocketAlive('call');
  setAppStateForTest('background');
  vi.advanceTimersByTime(3000);
  expect(isConnected()).toBe(true);

  realtime.releaseSocketAlive('call');
  setAppStateForTest('background');
  vi.advanceTimersByTime(2900);
  expect(isConnected()).toBe(true);
  vi.advanceTimersByTime(100);
  expect(isConnected()).toBe(false);
  expect(connections).toHaveLength(1);
  setAppStateForTest('active');
  await waitForConnections(2);
});

test('a background connection is announced in its handshake, until the app returns to the foreground', async () => {
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  realtime.setBackgroundConnectionWanted(true); // has no effect yet in the foreground
  await waitForFurtherAttempts();
  expect(connections).toHaveLength(1);
  setAppStateForTest('background');
  realtime.setBackgroundConnectionWanted(true);
  await waitForConnections(2);
  expect(latestConnection().handshake.auth.background).toBe(true);
  setAppStateForTest('active');
  await waitForConnections(3);
  expect(latestConnection().handshake.auth).not.toHaveProperty('background');
  setAppStateForTest('background');
  realtime.setBackgroundConnectionWanted(false);
});

test('after sign-out, nothing is sent and no connection is opened', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  const heartbeat = vi.fn();
  latestConnection().on('presence.heartbeat', heartbeat);
  vi.advanceTimersByTime(20_000);
  await vi.waitFor(() => expect(heartbeat).toHaveBeenCalledOnce());
  realtime.disconnectPresenceSocket();
  vi.advanceTimersByTime(60_000);
  await waitForFurtherAttempts();
  expect(connections).toHaveLength(1);
  expect(heartbeat).toHaveBeenCalledOnce();
});

test('a call event resolves with the server’s response, or with null if there is none in time', async () => {
  expect(await realtime.emitCall('call.invite', {})).toBeNull();
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  latestConnection().on('call.invite', (_payload, respond) => respond({ ok: true }));
  expect(await realtime.emitCall('call.invite', { callId: '1' })).toEqual({ ok: true });
  expect(await realtime.emitCall('call.hangup', { callId: '1' }, 50)).toBeNull();
  await waitForConnections(2); // without a response, the first connection is considered dead
});

test('typing is reported at most every 3 seconds, and again after a stop', async () => {
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  const receivedEvents: string[] = [];
  latestConnection().onAny((event) => receivedEvents.push(event));
  for (const notify of [
    realtime.notifyTypingStart,
    realtime.notifyTypingStart,
    realtime.notifyTypingStop,
    realtime.notifyTypingStart,
  ]) {
    notify('chat');
  }
  await vi.waitFor(() => expect(receivedEvents).toEqual(['typing.start', 'typing.stop', 'typing.start']));
});

test('a message ends its sender’s typing status, after its handlers have seen it', async () => {
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  const typingUsersInHandler: unknown[] = [];
  const getTypingUsers = () => useTypingStore.getState().typingByConversation.chat;
  events.setMessageEventHandlers({ onNew: () => void typingUsersInHandler.push(getTypingUsers()) });
  const draft = { conversationId: 'chat', senderId: 'bot', text: 'a' };
  latestConnection().emit('typing.update', { conversationId: 'chat', userId: 'bot', isTyping: true });
  latestConnection().emit('message.draft', draft); // ignored, because it has no id
  latestConnection().emit('message.draft', { ...draft, draftId: '1' });
  await vi.waitFor(() => expect(useBotDraftStore.getState().draftsByConversation.chat).toHaveLength(1));
  latestConnection().emit('message.new', { conversationId: 'chat' }); // invalid and ignored
  const message = { id: 'm', conversationId: 'chat', sequence: '1', clientMessageId: 'c', createdAt: '2030' };
  latestConnection().emit('message.new', {
    conversationId: 'chat',
    message: { ...message, senderId: 'bot' },
  });
  await vi.waitFor(() => expect(getTypingUsers()).toEqual([]));
  expect(typingUsersInHandler.at(-1)).toEqual(['bot']);
  // The message takes the place of the draft.
  expect(useBotDraftStore.getState().draftsByConversation.chat).toMatchObject([{ messageId: 'm' }]);
  events.setMessageEventHandlers({});
});

test('listeners receive changes until they unsubscribe', async () => {
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  const onVisibility = vi.fn();
  const onIncoming = vi.fn();
  const unsubscribe = events.onSpaceVisibilityChanged(onVisibility);
  setCallEventHandlers({ onIncoming });
  latestConnection().emit('spaces.visibility_changed', { deviceIds: 'all' });
  latestConnection().emit('call.incoming', {
    call: { id: '1', conversationId: 'chat' },
    caller: { id: 'anna' },
  });
  await vi.waitFor(() => expect(onIncoming).toHaveBeenCalledOnce());
  expect(onVisibility).toHaveBeenCalledExactlyOnceWith({ deviceIds: [] });
  unsubscribe();
  setCallEventHandlers({});
});

test('a background connection is kept if the server confirms it, and otherwise never requested again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const leaveScreen = () => {
    setAppStateForTest('background');
    vi.advanceTimersByTime(3000);
  };
  realtime.connectPresenceSocket();
  await waitForConnections(1);
  realtime.setBackgroundConnectionWanted(true);
  leaveScreen();
  await waitForConnections(2);
  latestConnection().emit('connection.background');
  // Once this has arrived, the other event has, too.
  latestConnection().emit('presence.snapshot', { onlineUserIds: ['anna'] });
  await vi.waitFor(() => expect(usePresenceStore.getState().statusByUserId).toHaveProperty('anna'));
  vi.advanceTimersByTime(15_000);
  expect(isConnected()).toBe(true);

  setAppStateForTest('active');
  await waitForConnections(3);
  leaveScreen();
  await waitForConnections(4); // which the server does not confirm
  vi.advanceTimersByTime(15_000);
  expect(isConnected()).toBe(false);
  setAppStateForTest('active');
  await waitForConnections(5);
  leaveScreen();
  expect(isConnected()).toBe(false);
  vi.useRealTimers();
  await waitForFurtherAttempts();
  expect(connections).toHaveLength(5);
});
