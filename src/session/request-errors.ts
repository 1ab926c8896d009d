/** An answer that is no success. `body` is the parsed answer, null when there was none. */
export class ApiError extends Error {
  override name = 'ApiError';
  readonly status: number;
  // biome-ignore lint/suspicious/noExplicitAny: callers read the fields of the error they expect
  readonly body: any;

  constructor(status: number, body: unknown = null) {
    super(`API request failed: ${status}`);
    this.status = status;
    this.body = body;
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

/** Whether the same request may succeed later: queues keep their work then, else they drop it. */
export function isTransientNetworkError(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true;
  return error.status >= 500 || error.status === 408 || error.status === 429;
}

/** The same for what a signed-in person sends: a 401 may only mean that the token could not be renewed just then. */
export function isRetriableRequestFailure(error: unknown): boolean {
  return isTransientNetworkError(error) || (error as ApiError).status === 401;
}

/** Answers `instead` when the server refuses the request. Without a line it fails like any other. */
export async function ifRefused<Answer, Instead>(
  request: Promise<Answer>,
  instead: Instead,
): Promise<Answer | Instead> {
  try {
    return await request;
  } catch (error) {
    if (isRetriableRequestFailure(error)) throw error;
    return instead;
  }
}

// In words

export const NO_CONNECTION = 'Проблема с сетью. Проверьте подключение и попробуйте снова';

/** `apiClient` fails with words of its own; any other `fetch` with those of the browser. */
export const isLostLine = (error: unknown): boolean =>
  error instanceof TimeoutError ||
  (error instanceof TypeError && /network|fetch|load failed/i.test(error.message));

/** What an error says of itself, to stand behind what has failed. Empty when it says nothing. */
export function reasonOf(error: unknown): string {
  if (isLostLine(error)) return 'нет соединения';
  return error instanceof Error ? error.message : '';
}

/** The same in brackets, with what the server gave as its reason. */
export function reasonInBrackets(error: unknown): string {
  if (!(error instanceof ApiError)) return reasonOf(error) && ` (${reasonOf(error)})`;
  const message: unknown = error.body?.message;
  return ` (${error.status}${typeof message === 'string' ? `: ${message}` : ''})`;
}
