import { createListeners } from '@/tools/listeners';
import type { MediaProxyRequest } from './media-proxy-types';
import { parseRange } from './media-range';

/*
 * The service worker sits between players and the network. It has no files and no keys: every request goes to
 * the page that plays the file, with a port for the response. So nothing is lost when the browser stops the
 * worker.
 */

interface Answer {
  port: MessagePort;
  /** Resolves with true when the player takes the next piece, or with false when it is gone. */
  turn: Promise<boolean>;
  take(isThere: boolean): void;
}

interface PlayerRequest {
  play: string;
  range: string | null;
}

const answers = new Map<string, Answer>();
const requests = createListeners<[request: MediaProxyRequest]>();
const closings = createListeners<[requestId: string]>();
let lastNumber = 0;

/** On a user's first visit there is no service worker until it has loaded the app. */
export const isMediaProxyAvailable = (): boolean => Boolean(navigator.serviceWorker?.controller);

/** Resolves with the base URL that paths are appended to. */
export async function startMediaProxy(): Promise<string> {
  navigator.serviceWorker.addEventListener('message', receive); // calling it again has no effect
  return location.origin;
}

function receive({ data, ports: [port] }: MessageEvent<PlayerRequest>) {
  if (!port || typeof data?.play !== 'string') return;
  const requestId = String(++lastNumber);
  const answer: Answer = { port, turn: Promise.resolve(false), take() {} };
  awaitTurn(answer);
  answers.set(requestId, answer);
  const close = () => {
    if (!answers.delete(requestId)) return;
    answer.take(false);
    closings.emit(requestId);
  };
  port.onmessage = (message: MessageEvent<'more' | 'closed'>) => {
    if (message.data === 'more') answer.take(true);
    else close();
  };
  port.addEventListener('close', close); // the browser has stopped the service worker
  const request = { requestId, path: data.play, method: 'GET', ...parseRange(data.range) };
  requests.emit(request);
}

function awaitTurn(answer: Answer) {
  answer.turn = new Promise((resolve) => {
    answer.take = resolve;
  });
}

export const onMediaProxyRequest = requests.on;

/** Fires when the player is gone or wants other bytes. */
export const onMediaProxyClose = closings.on;

/** Returns false if no one is waiting for the response any more, as does `writeMediaProxy`. */
export async function respondMediaProxy(
  requestId: string,
  status: number,
  headers: Record<string, string>,
): Promise<boolean> {
  const answer = answers.get(requestId);
  answer?.port.postMessage({ status, headers });
  return answer !== undefined;
}

/** Resolves when the next piece can be sent. */
export async function writeMediaProxy(requestId: string, bytes: Uint8Array): Promise<boolean> {
  const answer = answers.get(requestId);
  if (!answer || !(await answer.turn)) return false;
  awaitTurn(answer);
  const piece = bytes.slice(); // others may still read these bytes
  answer.port.postMessage(piece, [piece.buffer]);
  return true;
}

export async function endMediaProxy(requestId: string): Promise<void> {
  answers.get(requestId)?.port.postMessage(null);
  answers.delete(requestId);
}
