import { perAccount } from '@/core/account-store';
import { createSignInGuard } from '@/core/current-account';
import { randomUuid } from '@/platform/random';
import { isRetriableRequestFailure } from './request-errors';

/**
 * When a connection breaks, often only the response is lost: the server has done the work, but the user would
 * see an error and do it twice. `apiClient` prevents that with these two functions, for every request that
 * changes something.
 */

/**
 * A broken connection needs a moment. Also, requests that fail because the page closes are not sent again.
 */
const PAUSE_MS = 200;

/** Repeats a request that may be sent twice. */
export async function retryRequest<T>(ask: () => Promise<T>, mayBeRepeated = () => true): Promise<T> {
  const checkSignIn = createSignInGuard();
  try {
    return await ask();
  } catch (error) {
    // Any other error is a response from the server, or a timeout.
    if (!(error instanceof TypeError) || !mayBeRepeated()) throw error;
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    checkSignIn();
    return ask();
  }
}

/** How long an identical request counts as a repetition. The server keeps its responses for the same time. */
const SAME_MS = 10 * 60_000;

/** Requests whose response was lost, by path and content. */
const unanswered = perAccount(() => new Map<string, { id: string; askedAt: number }>());

/**
 * Sends a request that may take effect only once. If the response is lost, the next identical request reuses
 * the id, and a server that knows the id returns the original response.
 */
export async function sendIdempotent<T>(what: string, ask: (id: string) => Promise<T>): Promise<T> {
  const lost = unanswered();
  const now = Date.now();
  for (const [name, { askedAt }] of lost) if (now - askedAt >= SAME_MS) lost.delete(name);
  const request = lost.get(what) ?? { id: randomUuid(), askedAt: now };
  lost.delete(what); // of two simultaneous requests, only one can reuse it
  try {
    return await ask(request.id);
  } catch (error) {
    if (isRetriableRequestFailure(error)) lost.set(what, request);
    throw error;
  }
}
