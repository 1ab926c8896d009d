import { perAccount } from '@/core/account-store';
import { signInGuard } from '@/core/this-account';
import { randomUuid } from '@/platform/random';
import { isRetriableRequestFailure } from './request-errors';

/**
 * When a line breaks, often only the answer is lost: the server has done what was asked, but the user would be told that
 * it failed, and do it twice. `apiClient` prevents that with these two, for every request that changes something.
 */

/** A line that has just broken needs a moment. And requests that fail because the page closes are not sent again. */
const PAUSE_MS = 200;

/** For what may be asked for twice. */
export async function askAgain<T>(ask: () => Promise<T>, mayBeRepeated = () => true): Promise<T> {
  const checkSignIn = signInGuard();
  try {
    return await ask();
  } catch (error) {
    // Any other error is an answer of the server, or a timeout.
    if (!(error instanceof TypeError) || !mayBeRepeated()) throw error;
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    checkSignIn();
    return ask();
  }
}

/** For so long the same request counts as a repetition of the unanswered one. The server keeps its answers as long. */
const SAME_MS = 10 * 60_000;

/** By what was asked for, the request whose answer was lost. */
const unanswered = perAccount(() => new Map<string, { id: string; askedAt: number }>());

/**
 * For what may be done once only. Who asks for the same thing again after an answer was lost goes on with the first
 * request: the id is the same, and a server that knows it answers as it did then.
 */
export async function once<T>(what: string, ask: (id: string) => Promise<T>): Promise<T> {
  const lost = unanswered();
  const now = Date.now();
  for (const [name, { askedAt }] of lost) if (now - askedAt >= SAME_MS) lost.delete(name);
  const request = lost.get(what) ?? { id: randomUuid(), askedAt: now };
  lost.delete(what); // of two at the same time only one can go on with it
  try {
    return await ask(request.id);
  } catch (error) {
    if (isRetriableRequestFailure(error)) lost.set(what, request);
    throw error;
  }
}
