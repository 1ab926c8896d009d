import { useRef, useState } from 'react';
import { LateAnswerError } from '@/core/this-account';

/** What is told. Null where that happens elsewhere. */
export type Failure = string | null | ((reason: unknown) => string | null);

/** The one request of a form or page that runs at a time, and what is told when it failed. */
export function useRequest() {
  const isRunning = useRef(false); // known before the next frame: two presses are faster than that
  const [running, setRunning] = useState<{ id: string | null } | null>(null);
  const [error, setError] = useState<string | null>(null);

  /** True when it went well. `id` names what is waited for, where there are several. */
  const run = async (
    act: () => Promise<unknown>,
    failure: Failure,
    id: string | null = null,
  ): Promise<boolean> => {
    if (isRunning.current) return false;
    isRunning.current = true;
    setRunning({ id });
    setError(null);
    let isDone = true;
    try {
      await act();
    } catch (reason) {
      isDone = false;
      // What somebody had asked for who has signed out since is nothing to the next person.
      if (!(reason instanceof LateAnswerError)) {
        setError(typeof failure === 'function' ? failure(reason) : failure);
      }
    }
    isRunning.current = false;
    setRunning(null);
    return isDone;
  };
  return {
    isBusy: running !== null,
    busyWith: running?.id ?? null,
    error,
    /** For what is found wrong before anything is asked, and to take it back. */
    setError,
    run,
  };
}

export type OneRequest = ReturnType<typeof useRequest>;
