import { perAccount } from '@/core/account-store';
import { randomUuid } from '@/platform/random';
import { isRetriableRequestFailure } from './api-client';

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
