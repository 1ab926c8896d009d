import { ApiError, apiClient, type RequestOptions } from './api-client';
import { retryRequest } from './retries';

/** A server that does not know the path has not deleted anything. */
const isAlreadyDeleted = (error: unknown) =>
  error instanceof ApiError && error.status === 404 && !/^Cannot /.test(error.body?.message);

/**
 * Deletes something and accepts a 404 as success: the first response was lost, or another device was faster.
 * Use `apiClient.delete` if it matters why nothing was found.
 */
export async function ensureDeleted(path: string, options: RequestOptions): Promise<void> {
  try {
    await retryRequest(() => apiClient.delete(path, options));
  } catch (error) {
    if (!isAlreadyDeleted(error)) throw error;
  }
}
