import { useRef, useState } from 'react';
import { AccountChangedError } from '@/core/current-account';

/** The message to display. Null if that happens elsewhere. */
export type Failure = string | null | ((reason: unknown) => string | null);

/** Runs one request of a form or page at a time, and keeps the message if it fails. */
export function useRequest() {
  const isRunning = useRef(false); // known before the next frame, as two taps can be faster than that
  const [running, setRunning] = useState<{ id: string | null } | null>(null);
  const [error, setError] = useState<string | null>(null);

  /** Resolves to true on success. `id` identifies the request where there are several. */
  const run = async (
    request: () => Promise<unknown>,
    failure: Failure,
    id: string | null = null,
  ): Promise<boolean> => {
    if (isRunning.current) return false;
    isRunning.current = true;
    setRunning({ id });
    setError(null);
    let hasSucceeded = true;
    try {
      await request();
    } catch (reason) {
      hasSucceeded = false;
      // A failed request of a user who has signed out since does not concern the next one.
      if (!(reason instanceof AccountChangedError)) {
        setError(typeof failure === 'function' ? failure(reason) : failure);
      }
    }
    isRunning.current = false;
    setRunning(null);
    return hasSucceeded;
  };
  return {
    isBusy: running !== null,
    busyWith: running?.id ?? null,
    error,
    /** For errors found before sending a request, and to clear them. */
    setError,
    run,
  };
}

export type RequestRunner = ReturnType<typeof useRequest>;
