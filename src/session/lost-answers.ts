import { perAccount } from '@/core/account-store';
import { signInGuard } from '@/core/this-account';
import { randomUuid } from '@/platform/random';
import { ApiError, AUTH, apiClient, isRetriableRequestFailure, type RequestOptions } from './api-client';

/**
 * A line that breaks often takes only the answer: what was asked for is done, and would be told as failed, or done once
 * more by the next press.
 */

// What may be asked for twice

export async function askAgain<T>(ask: () => Promise<T>): Promise<T> {
  const checkSignIn = signInGuard();
  try {
    return await ask();
  } catch (error) {
    if (!(error instanceof TypeError)) throw error; // there was an answer, or 20 seconds without one
    checkSignIn();
    return ask();
  }
}

/** A server that does not know the path has deleted nothing. */
const saysGone = (error: unknown) =>
  error instanceof ApiError && error.status === 404 && !/^Cannot /.test(error.body?.message);

/**
 * Whoever deletes something wants it gone, and a 404 says that it is: the first answer was lost, or another device was
 * faster. `apiClient.delete` is for the few to whom it matters why nothing was found.
 */
export async function ensureDeleted(path: string, options: RequestOptions): Promise<void> {
  try {
    await askAgain(() => apiClient.delete(path, options));
  } catch (error) {
    if (!saysGone(error)) throw error;
  }
}

// What may be done once only

/** So long a press on the same button means the same thing. The server remembers its answers as long. */
const SAME_MS = 10 * 60_000;

/** By what was asked for, the request whose answer was lost. */
const unanswered = perAccount(() => new Map<string, { id: string; askedAt: number }>());

/**
 * For requests that make something. Who asks for the same thing again after an answer was lost goes on with the first
 * request: the id is the same, and a server that knows it answers as it did then. Another server makes a second thing, so
 * nothing may repeat such a request by itself.
 */
export async function once<T>(what: string, ask: (id: string) => Promise<T>): Promise<T> {
  const lost = unanswered();
  const before = lost.get(what);
  const isSame = before !== undefined && Date.now() - before.askedAt < SAME_MS;
  const request = isSame ? before : { id: randomUuid(), askedAt: Date.now() };
  lost.set(what, request);
  try {
    const answer = await ask(request.id);
    lost.delete(what);
    return answer;
  } catch (error) {
    if (!isRetriableRequestFailure(error)) lost.delete(what);
    throw error;
  }
}

/** `what` tells the same wish from another one where the body differs each time, as sealed texts do. */
export const postOnce = <T>(path: string, body: object, what = JSON.stringify(body)): Promise<T> =>
  once(`${path} ${what}`, (id) => apiClient.post<T>(`${path}?once=${id}`, body, AUTH));

/** With a mailed code, which the first request spends: a second one does no harm anywhere. */
export const confirmOnce = <T>(path: string, body: object): Promise<T> =>
  askAgain(() => postOnce<T>(path, body));
