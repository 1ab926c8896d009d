import { perAccount } from '@/core/account-store';
import { signInGuard } from '@/core/this-account';
import { randomUuid } from '@/platform/random';
import { isRetriableRequestFailure } from './request-errors';

/**
 * A line that breaks often takes only the answer: what was asked for is done, and would be told as failed, or done once
 * more by the next press. `apiClient` sees to it with these two, for every request that changes something.
 */

/** A line that has just broken needs a moment, and a page that ends shall not ask with its last breath. */
const PAUSE_MS = 200;

/** For what may be asked for twice. */
export async function askAgain<T>(ask: () => Promise<T>, mayBeRepeated = () => true): Promise<T> {
  const checkSignIn = signInGuard();
  try {
    return await ask();
  } catch (error) {
    // Else there was an answer, or 20 seconds without one.
    if (!(error instanceof TypeError) || !mayBeRepeated()) throw error;
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    checkSignIn();
    return ask();
  }
}

/** So long a press on the same button means the same thing. The server remembers its answers as long. */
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
