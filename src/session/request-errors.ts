/**
 * An unsuccessful response. `body` is the parsed body, or null if there was none. A `message` that is a list is
 * joined to a single text.
 */
export class ApiError extends Error {
  override name = 'ApiError';
  readonly status: number;
  // biome-ignore lint/suspicious/noExplicitAny: callers read the fields of the error they expect
  readonly body: any;

  constructor(status: number, body: ApiError['body'] = null) {
    super(`API request failed: ${status}`);
    this.status = status;
    const message: unknown = body?.message;
    this.body = Array.isArray(message) ? { ...body, message: message.join(' ') } : body;
  }
}

export class TimeoutError extends Error {
  override name = 'TimeoutError';
  readonly timeoutMs: number;

  constructor(timeoutMs: number) {
    super(`API request timed out after ${timeoutMs}ms`);
    this.timeoutMs = timeoutMs;
  }
}

/** Returns whether the request is worth retrying. Queues keep such requests and drop all others. */
export function isTransientNetworkError(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true;
  return error.status >= 500 || error.status === 408 || error.status === 429;
}

/**
 * Like `isTransientNetworkError`, for requests of a signed-in user: a 401 may only mean that the token could
 * not be refreshed at that moment.
 */
export function isRetriableRequestFailure(error: unknown): boolean {
  return isTransientNetworkError(error) || (error as ApiError).status === 401;
}

/** Returns `fallback` if the server rejects the request. Connection errors are still thrown. */
export async function fallbackIfRefused<Result, Fallback>(
  request: Promise<Result>,
  fallback: Fallback,
): Promise<Result | Fallback> {
  try {
    return await request;
  } catch (error) {
    if (isRetriableRequestFailure(error)) throw error;
    return fallback;
  }
}

// Error messages

export const NO_CONNECTION = 'Проблема с сетью. Проверьте подключение и попробуйте снова';

/** Matches the messages of `apiClient` and, for any other use of `fetch`, of the browsers. */
export const isConnectionError = (error: unknown): boolean =>
  error instanceof TimeoutError ||
  (error instanceof TypeError && /network|fetch|load failed/i.test(error.message));

/** Returns the reason to append to a message about what has failed, or an empty string. */
export function getErrorReason(error: unknown): string {
  if (isConnectionError(error)) return 'нет соединения';
  return error instanceof Error ? error.message : '';
}

/** Like `getErrorReason`, but in brackets, and with the status and message of an error response. */
export function reasonInBrackets(error: unknown): string {
  if (!(error instanceof ApiError)) return getErrorReason(error) && ` (${getErrorReason(error)})`;
  const message: unknown = error.body?.message;
  return ` (${error.status}${typeof message === 'string' ? `: ${message}` : ''})`;
}
