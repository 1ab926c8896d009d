import { createListeners } from '@/tools/listeners';
import type { MediaProxyRequest } from './media-proxy-types';
import { parseRange } from './media-range';

/*
 * The service worker stands between players and the network. It knows no files and no keys: each request comes to the
 * page that plays, with a port for the answer. So nothing is lost when the browser stops the worker.
 */

interface Answer {
  port: MessagePort;
  /** Resolves when the player takes the next piece: with false when it has gone. */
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

/** On somebody's first visit there is no worker until it has fetched the app. */
export const isMediaProxyAvailable = (): boolean => Boolean(navigator.serviceWorker?.controller);

/** Resolves with the base address, to which paths are added. */
export async function startMediaProxy(): Promise<string> {
  navigator.serviceWorker.addEventListener('message', receive); // a second time it changes nothing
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
    closings.tell(requestId);
  };
  port.onmessage = (message: MessageEvent<'more' | 'closed'>) => {
    if (message.data === 'more') answer.take(true);
    else close();
  };
  port.addEventListener('close', close); // the browser has stopped the worker
  const request = { requestId, path: data.play, method: 'GET', ...parseRange(data.range) };
  requests.tell(request);
}

function awaitTurn(answer: Answer) {
  answer.turn = new Promise((resolve) => {
    answer.take = resolve;
  });
}

export const onMediaProxyRequest = requests.on;

/** The player has gone or wants other bytes. */
export const onMediaProxyClose = closings.on;

/** False when nobody waits for the answer any more; so does `writeMediaProxy`. */
export async function respondMediaProxy(
  requestId: string,
  status: number,
  headers: Record<string, string>,
): Promise<boolean> {
  const answer = answers.get(requestId);
  answer?.port.postMessage({ status, headers });
  return answer !== undefined;
}

/** Resolves when the next piece may come. */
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
