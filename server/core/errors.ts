/**
 * Expected errors of requests. `throw fail(404, 'no such chat')` ends the request with that status and
 * {"message": "no such chat"}; additional fields go into the third argument:
 * `throw fail(403, 'wait', { errorCode: 'NEW_DEVICE_REVOKE_LOCKED', retryAfterSeconds: 60 })`. Real-time
 * events of a failed request are discarded.
 *
 * Functions called `assert…` throw such an error unless the condition holds. Those called `require…` return
 * what was requested, or throw if it does not exist for the user.
 */
export class HttpError extends Error {
  readonly status: number;
  readonly details: Record<string, unknown>;

  constructor(status: number, message: string, details: Record<string, unknown> = {}) {
    super(message);
    this.status = status;
    this.details = details;
  }
}

export function fail(status: number, message: string, details?: Record<string, unknown>) {
  return new HttpError(status, message, details);
}

/** Returns whether the assertion holds. Rethrows unexpected errors. */
export function isPermitted(assertion: () => void) {
  try {
    assertion();
    return true;
  } catch (error) {
    if (error instanceof HttpError) return false;
    throw error;
  }
}
