import { io, type Socket } from 'socket.io-client';
import { isDecoyMode, onDecoyModeChange } from '@/core/current-account';
import { getAppState, onAppStateChange, runsTimersInBackground } from '@/platform/app-state';
import { onNetworkChange } from '@/platform/network';
import { settings } from '@/settings';
import { getLocalDeviceState } from '@/storage/device-state';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { refreshAccessTokenNow } from './api-client';
import { isDecoyConversationId } from './decoy-data';
import { addScreenStateListener, isScreenOn } from './native-push';
import { getAccessToken } from './secure-vault';
import { emitChannelEvent, emitServerEvent, onServerEventAlways } from './server-events';

const log = createDevLogger('presence');

const HEARTBEAT_INTERVAL_MS = 20_000;
/** A channel that breaks more often than this between two heartbeats reconnects with the next one. */
const MAX_BREAKS = 2;
const PAUSE_DELAY_MS = 3000;
const BACKGROUND_CONFIRMATION_MS = 15_000;
const DEVICE_ID_WAIT_MS = 1000;
const TYPING_INTERVAL_MS = 3000;

type Timer = ReturnType<typeof setTimeout>;

/** A signed-in session wants the channel. While false, changes of the app state have no effect here. */
let isConnectionWanted = false;
let socket: Socket | null = null;
/** The socket is, or is about to become, a background connection. */
let isBackgroundMode = false;
let isBackgroundWanted = false;
/** Detected once and true until the process ends. */
let isBackgroundUnsupported = false;
/** The channel was opened before the server knew this device, so it receives no calls. */
let lacksDeviceId = false;
/**
 * Why the token was last refreshed since connection attempts started to fail. It is refreshed once after a
 * lost connection and once after a rejection, because the first refresh may have failed offline, too.
 */
let lastRefreshCause: 'failure' | 'refusal' | null = null;
let heartbeatTimer: Timer | undefined;
let confirmationTimer: Timer | undefined;
let pauseTimer: Timer | undefined;
/** Reasons to stay connected while the app is in the background. */
const keepAliveReasons = new Set<string>();
const typingSentAt = new Map<string, number>();

// --- Connection

async function readDeviceId(): Promise<string> {
  let timer: Timer | undefined;
  const timeout = new Promise<null>((resolve) => {
    timer = setTimeout(() => resolve(null), DEVICE_ID_WAIT_MS);
  });
  const deviceState = getLocalDeviceState().then((device) => {
    lacksDeviceId = device === null;
    return device;
  });
  const state = await Promise.race([deviceState, timeout]).catch(() => null);
  clearTimeout(timer);
  return state?.deviceId ?? '';
}

/** Called for every connection attempt, so that each one sends the latest token. */
async function buildHandshake() {
  const [token, deviceId] = await Promise.all([getAccessToken().catch(() => null), readDeviceId()]);
  return { token: token ?? '', deviceId, ...(isBackgroundMode ? { background: true } : {}) };
}

function openSocket() {
  if (socket) return;
  // Without the path, which the client library would interpret as the name of another channel.
  const [origin] = settings.apiBaseUrl.match(/^\w+:\/\/[^/]+/) ?? [settings.apiBaseUrl];
  const newSocket = io(origin, {
    path: '/ws',
    transports: ['websocket', 'polling'],
    tryAllTransports: true, // some networks block WebSockets
    forceNew: true,
    auth: (send) => void buildHandshake().then(send),
  });
  socket = newSocket;
  lastRefreshCause = null;
  let breaks = 0;
  newSocket.on('connect', handleConnect);
  newSocket.on('disconnect', (reason) => {
    log('disconnected', { reason });
    emitChannelEvent('interrupted', undefined);
    if (reason === 'io client disconnect') return;
    // The whole app synchronises after every reconnection.
    if (++breaks > MAX_BREAKS) return void newSocket.disconnect();
    // The server closes the channel of a session that was ended elsewhere, and the client library does not
    // reconnect on its own then. The refresh shows whether the session still exists.
    if (reason === 'io server disconnect') void refreshAccessTokenNow().then(wakeSocket);
  });
  newSocket.on('connect_error', handleConnectError);
  newSocket.io.on('ping', () => emitChannelEvent('alive', undefined));
  newSocket.onAny((event, payload) => {
    if (event !== 'call.ice') log(event);
    emitServerEvent(event, payload ?? {});
  });
  heartbeatTimer = setInterval(() => {
    breaks = 0;
    if (!newSocket.active) {
      // Broken too often, or rejected while the token could not be refreshed.
      lastRefreshCause = null;
      newSocket.connect();
    } else if (!isBackgroundMode) {
      emitNow('presence.heartbeat');
    }
  }, HEARTBEAT_INTERVAL_MS);
}

function closeSocket() {
  clearInterval(heartbeatTimer);
  clearTimeout(confirmationTimer);
  cancelPause();
  isBackgroundMode = false;
  typingSentAt.clear();
  socket?.disconnect();
  socket = null;
}

/** Reconnects the same socket with a new handshake. */
function reopenSocket() {
  lacksDeviceId = false; // the handshake determines it again
  socket?.disconnect().connect();
}

// The client library waits some seconds between its attempts.
onNetworkChange((isOnline) => {
  if (isOnline && socket && !socket.connected) reopenSocket();
});

/** Does nothing if the socket is connected or already reconnecting on its own. */
function wakeSocket() {
  if (socket && !socket.active) socket.connect();
}

function handleConnect() {
  lastRefreshCause = null;
  if (isBackgroundMode) {
    clearTimeout(confirmationTimer);
    confirmationTimer = setTimeout(disableBackgroundMode, BACKGROUND_CONFIRMATION_MS);
  }
  emitChannelEvent('connected', undefined);
}

function handleConnectError(error: Error) {
  log('connection failed', { error: error.message });
  emitChannelEvent('interrupted', undefined);
  const cause = socket?.active ? 'failure' : 'refusal'; // after a failure, the client library keeps trying
  if (lastRefreshCause === 'refusal' || lastRefreshCause === cause) return;
  lastRefreshCause = cause;
  void refreshAccessTokenNow().then((renewed) => {
    // After a refresh, the session reopens the channel, which resets the cause. It is set again until the
    // channel is connected: a server that rejects every token would otherwise cause endless refreshes.
    if (!socket?.connected) lastRefreshCause = cause;
    if (renewed) wakeSocket();
  });
}

export function connectPresenceSocket() {
  isConnectionWanted = true;
  openSocket();
}

export function disconnectPresenceSocket() {
  isConnectionWanted = false;
  closeSocket();
  emitChannelEvent('closed', undefined);
}

/** Called after the token has changed. */
export function reconnectPresenceSocket() {
  if (!isConnectionWanted || !socket) return;
  lastRefreshCause = null;
  reopenSocket();
}

/** The server knows this device now, maybe through another tab. Reopens a channel that lacks its id. */
export function reconnectWithDeviceId() {
  if (lacksDeviceId) reconnectPresenceSocket();
}

// Events received behind the decoy PIN were dropped. A new connection reports who is online and which call is
// ringing.
onDecoyModeChange(() => {
  if (!isDecoyMode()) reconnectPresenceSocket();
});

export async function ensureSocketConnected(timeoutMs = 6000): Promise<boolean> {
  if (socket?.connected) return true;
  if (!isConnectionWanted) return false;
  if (socket) {
    await refreshAccessTokenNow();
    wakeSocket();
  } else {
    openSocket();
  }
  const currentSocket = socket;
  if (!currentSocket) return false; // signed out meanwhile
  if (currentSocket.connected) return true;
  return new Promise((resolve) => {
    const finish = (connected: boolean) => {
      clearTimeout(timer);
      currentSocket.off('connect', handleConnected);
      resolve(connected);
    };
    const handleConnected = () => finish(/* connected */ true);
    const timer = setTimeout(() => finish(/* connected */ false), timeoutMs);
    currentSocket.on('connect', handleConnected);
  });
}

// --- Foreground and background

function isInForeground() {
  return getAppState() === 'active' && isScreenOn();
}

function returnToForeground() {
  if (!socket) {
    openSocket();
  } else if (isBackgroundMode) {
    isBackgroundMode = false;
    clearTimeout(confirmationTimer);
    reopenSocket();
  }
}

function switchToBackground() {
  if (isBackgroundMode) return;
  isBackgroundMode = true;
  reopenSocket();
}

function pauseForBackground(reason: string) {
  if (!socket || keepAliveReasons.size > 0) return;
  if (isBackgroundWanted && !isBackgroundUnsupported) {
    switchToBackground();
    return;
  }
  log(reason);
  closeSocket();
}

function cancelPause() {
  clearTimeout(pauseTimer);
  pauseTimer = undefined;
}

onServerEventAlways('connection.background', () => clearTimeout(confirmationTimer));

/** Returns whether the connection only serves messages and calls, while the app is not in use. */
export const isBackgroundConnection = () => isBackgroundMode;

function disableBackgroundMode() {
  if (!isBackgroundMode) return;
  log('the server does not confirm background connections');
  isBackgroundUnsupported = true;
  closeSocket();
}

onAppStateChange((state) => {
  if (!isConnectionWanted) return;
  if (state === 'active') {
    cancelPause();
    returnToForeground();
  } else if (socket && keepAliveReasons.size > 0) {
    log('staying connected in the background', { holds: [...keepAliveReasons] });
  } else if (!runsTimersInBackground) {
    pauseForBackground('pausing (app backgrounded, timers stop)');
  } else if (socket) {
    pauseTimer ??= setTimeout(() => {
      pauseTimer = undefined;
      if (isConnectionWanted && getAppState() !== 'active') pauseForBackground('pausing (app backgrounded)');
    }, PAUSE_DELAY_MS);
  }
});

addScreenStateListener((on) => {
  if (!isConnectionWanted) return;
  if (!on) pauseForBackground('pausing (screen off)');
  else if (getAppState() === 'active') returnToForeground();
});

/** Sets whether to stay connected while the app is in the background. `connect` also opens the channel. */
export function setBackgroundConnectionWanted(wanted: boolean, { connect = false } = {}) {
  isBackgroundWanted = wanted;
  if (connect) isConnectionWanted = true;
  // In the foreground, it takes effect when the app is left.
  if (!isConnectionWanted || isInForeground()) return;
  if (!wanted) {
    if (!isBackgroundMode) return;
    log('background connection turned off');
    closeSocket();
  } else if (isBackgroundUnsupported) {
    return;
  } else if (!socket) {
    isBackgroundMode = true;
    openSocket();
  } else if (keepAliveReasons.size === 0) {
    switchToBackground();
  }
}

export function holdSocketAlive(reason: string) {
  keepAliveReasons.add(reason);
}

/** Takes effect when the state of the app or the screen next changes. */
export function releaseSocketAlive(reason: string) {
  keepAliveReasons.delete(reason);
}

// --- Sending

/** Never sends later: an outdated heartbeat or typing notice would be wrong. */
function emitNow(event: string, payload?: object) {
  if (!socket?.connected) return;
  if (payload) socket.emit(event, payload);
  else socket.emit(event);
}

/** Resolves with the server's acknowledgement, or with null if none arrived in time. */
export async function emitCall<Result = unknown>(
  event: string,
  payload: object,
  timeoutMs = 10_000,
): Promise<Result | null> {
  if (!socket) return null;
  wakeSocket();
  const currentSocket = socket;
  const { id } = currentSocket;
  // After the timeout, an event that is still waiting for the connection is no longer sent.
  return currentSocket
    .timeout(timeoutMs)
    .emitWithAck(event, payload)
    .catch(() => {
      // Dead since the device switched networks. The client library takes most of a minute to notice.
      if (currentSocket.connected && currentSocket.id === id) reconnectPresenceSocket();
      return null;
    });
}

export function emitCallSilent(event: string, payload: object) {
  socket?.emit(event, payload);
}

export function notifyTypingStart(conversationId: string) {
  if (!socket?.connected || isDecoyConversationId(conversationId)) return; // the next keystroke reports it
  if (!isOver(typingSentAt.get(conversationId) ?? 0, TYPING_INTERVAL_MS)) return;
  typingSentAt.set(conversationId, Date.now());
  emitNow('typing.start', { conversationId });
}

export function notifyTypingStop(conversationId: string) {
  typingSentAt.delete(conversationId);
  if (!isDecoyConversationId(conversationId)) emitNow('typing.stop', { conversationId });
}
