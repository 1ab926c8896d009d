import { signInGuard } from '@/core/this-account';
import { ApiError, AUTH, apiClient, type RequestOptions } from './api-client';
import { once } from './once';

/**
 * For requests that may be carried out twice. A line that breaks often takes only the answer: what was asked for is done,
 * and would be told as failed. So it is asked for once more.
 */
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

/** For what a mailed code confirms: the first request spends the code, and whoever asks again gets the same answer. */
export const postOnce = <T>(path: string, body: object): Promise<T> =>
  once(JSON.stringify([path, body]), (id) =>
    askAgain(() => apiClient.post<T>(`${path}?once=${id}`, body, AUTH)),
  );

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
