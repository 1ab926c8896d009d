import { createListeners } from '@/tools/listeners';
import type { MediaProxyRequest } from './media-proxy-types';
import { parseRange } from './media-range';

/*
 * The service worker sits between players and the network. It has no files and no keys: every request goes to
 * the page that plays the file, with a port for the response. So nothing is lost when the browser stops the
 * worker.
 */

interface PendingResponse {
  port: MessagePort;
  /** Resolves with true when the player accepts the next piece, or with false when it has disconnected. */
  canWrite: Promise<boolean>;
  resolveCanWrite(isConnected: boolean): void;
}

interface PlayerRequest {
  play: string;
  range: string | null;
}

const responses = new Map<string, PendingResponse>();
const requestListeners = createListeners<[request: MediaProxyRequest]>();
const closeListeners = createListeners<[requestId: string]>();
let lastRequestId = 0;

/** On a user's first visit there is no service worker until it has loaded the app. */
export const isMediaProxyAvailable = (): boolean => Boolean(navigator.serviceWorker?.controller);

/** Resolves with the base URL that paths are appended to. */
export async function startMediaProxy(): Promise<string> {
  navigator.serviceWorker.addEventListener('message', receive); // calling it again has no effect
  return location.origin;
}

function receive({ data, ports: [port] }: MessageEvent<PlayerRequest>) {
  if (!port || typeof data?.play !== 'string') return;
  const requestId = String(++lastRequestId);
  const response: PendingResponse = { port, canWrite: Promise.resolve(false), resolveCanWrite() {} };
  waitUntilWritable(response);
  responses.set(requestId, response);
  const close = () => {
    if (!responses.delete(requestId)) return;
    response.resolveCanWrite(false);
    closeListeners.emit(requestId);
  };
  port.onmessage = (message: MessageEvent<'more' | 'closed'>) => {
    if (message.data === 'more') response.resolveCanWrite(true);
    else close();
  };
  port.addEventListener('close', close); // the browser has stopped the service worker
  const request = { requestId, path: data.play, method: 'GET', ...parseRange(data.range) };
  requestListeners.emit(request);
}

function waitUntilWritable(response: PendingResponse) {
  response.canWrite = new Promise((resolve) => {
    response.resolveCanWrite = resolve;
  });
}

export const onMediaProxyRequest = requestListeners.on;

/** Fires when the player has closed a connection, for example to request other bytes. */
export const onMediaProxyClose = closeListeners.on;

/** Returns false if no one is waiting for the response any more, as does `writeMediaProxy`. */
export async function respondMediaProxy(
  requestId: string,
  status: number,
  headers: Record<string, string>,
): Promise<boolean> {
  const response = responses.get(requestId);
  response?.port.postMessage({ status, headers });
  return response !== undefined;
}

/** Resolves when the next piece can be sent. */
export async function writeMediaProxy(requestId: string, bytes: Uint8Array): Promise<boolean> {
  const response = responses.get(requestId);
  if (!response || !(await response.canWrite)) return false;
  waitUntilWritable(response);
  const chunk = bytes.slice(); // others may still read these bytes
  response.port.postMessage(chunk, [chunk.buffer]);
  return true;
}

export async function endMediaProxy(requestId: string): Promise<void> {
  responses.get(requestId)?.port.postMessage(null);
  responses.delete(requestId);
}
