/**
 * When a connection breaks, often only the response is lost: the server has done the work, but the user would
 * see an error and do it twice. `apiClient` prevents that with these two functions, for every request that
 * changes something.
 */
import { perAccount } from '@/core/account-store';
import { createSignInGuard } from '@/core/current-account';
import { randomUuid } from '@/platform/random';
import { isRetriableRequestFailure } from './request-errors';

/**
 * A broken connection needs a moment. Also, requests that fail because the page closes are not sent again.
 */
const RETRY_DELAY_MS = 200;

/** Repeats a request that may be sent twice. */
export async function retryRequest<T>(send: () => Promise<T>, canRepeat = () => true): Promise<T> {
  const checkSignIn = createSignInGuard();
  try {
    return await send();
  } catch (error) {
    // Any other error is a response from the server, or a timeout.
    if (!(error instanceof TypeError) || !canRepeat()) throw error;
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    checkSignIn();
    return send();
  }
}

/** How long an identical request counts as a repetition. The server keeps its responses for the same time. */
const IDEMPOTENCY_WINDOW_MS = 10 * 60_000;

/** Requests whose response was lost, by path and content. */
const accountLostRequests = perAccount(() => new Map<string, { id: string; sentAt: number }>());

/**
 * Sends a request that may take effect only once. If the response is lost, the next identical request reuses
 * the id, and a server that knows the id returns the original response.
 */
export async function sendIdempotent<T>(requestKey: string, send: (id: string) => Promise<T>): Promise<T> {
  const lostRequests = accountLostRequests();
  const now = Date.now();
  for (const [key, { sentAt }] of lostRequests)
    if (now - sentAt >= IDEMPOTENCY_WINDOW_MS) lostRequests.delete(key);
  const request = lostRequests.get(requestKey) ?? { id: randomUuid(), sentAt: now };
  lostRequests.delete(requestKey); // of two simultaneous requests, only one can reuse it
  try {
    return await send(request.id);
  } catch (error) {
    if (isRetriableRequestFailure(error)) lostRequests.set(requestKey, request);
    throw error;
  }
}
