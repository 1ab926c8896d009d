import { ApiError, apiClient, type RequestOptions } from './api-client';
import { askAgain } from './repeats';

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
