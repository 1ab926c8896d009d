import { type EffectCallback, useCallback, useEffect, useRef, useState } from 'react';
import { onBackOnline } from '@/session/server-events';
import { useAppLockStore } from '@/store/app-lock-store';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import type { QueryStatus } from './query-status';
import { useStableCallback } from './use-stable-callback';

export interface QueryResult<Value> {
  status: QueryStatus;
  /** The latest value, even if it belongs to the previous question. Null if there is none. */
  value: Value | null;
  /** For a user who does not want to wait until the connection is back. */
  retry(): void;
}

type QueryEnd<Value> = { status: 'success'; value: Value } | { status: 'error'; reason: unknown };

/**
 * Sends requests until there is a response: what has failed, or hangs on a dead connection, is requested
 * again as soon as the connection is back.
 */
function startQuery<Value>(request: () => Promise<Value>, onEnd: (end: QueryEnd<Value>) => void) {
  const responseGuard = createStaleResponseGuard();
  /** Number of requests for a value, and the latest of them that was satisfied. */
  let sentCount = 0;
  let answeredCount = 0;
  /** Only the failure of the latest attempt counts. */
  let attempts = 0;
  let isStopped = false;

  async function attempt() {
    attempts += 1;
    const attemptNumber = attempts;
    const requestNumber = sentCount;
    const onSuccess = (value: Value) => {
      answeredCount = Math.max(answeredCount, requestNumber);
      if (!isStopped) onEnd({ status: 'success', value });
    };
    await responseGuard.ask(request, onSuccess).catch((reason) => {
      if (!isStopped && attemptNumber === attempts && answeredCount < sentCount)
        onEnd({ status: 'error', reason });
    });
  }
  const stopListening = onBackOnline(() => answeredCount < sentCount && attempt());
  return {
    send() {
      sentCount += 1;
      return attempt();
    },
    outdate: () => responseGuard.outdate(),
    stop() {
      isStopped = true;
      stopListening();
    },
  };
}

/** Identifies everything that the result depends on. Null, or a missing route parameter, sends no request. */
export type QueryKey = string | null | undefined;

interface QueryState<Value> {
  status: QueryStatus;
  value?: Value;
  /** The reason for the failure. */
  reason?: unknown;
  key: string;
  /** The decoy chats were displayed. */
  isDecoy: boolean;
}

/** Shared by the hooks for server data. `startRequest` is the effect that sends the request. */
export function useQueryRequest<Value>(key: QueryKey, request: () => Promise<Value>, debounceMs = 0) {
  const isDecoy = useAppLockStore((state) => state.decoyMode);
  const [result, setResult] = useState<QueryState<Value> | null>(null);
  const activeQuery = useRef<ReturnType<typeof startQuery<Value>> | null>(null);
  const sendRequest = useStableCallback(request);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another pause is not another question
  const startRequest: EffectCallback = useCallback(() => {
    if (typeof key !== 'string') return setResult(null);
    const query = startQuery(sendRequest, (end) =>
      setResult((previous) => {
        const isSame = previous?.key === key && previous?.isDecoy === isDecoy;
        return { value: isSame ? previous?.value : undefined, ...end, key, isDecoy };
      }),
    );
    activeQuery.current = query;
    const timer = debounceMs > 0 ? setTimeout(query.send, debounceMs) : void query.send();
    return () => {
      clearTimeout(timer);
      query.stop();
      activeQuery.current = null;
    };
  }, [key, isDecoy]);

  /** Sends the request again. Resolves once it has succeeded or failed. */
  const reload = useCallback(async () => {
    setResult((current) => current && { ...current, status: 'loading' });
    await activeQuery.current?.send();
  }, []);
  return {
    startRequest,
    result: result?.isDecoy === isDecoy ? result : null,
    setResult,
    activeQuery,
    reload,
  };
}

/**
 * Queries the server; without a question, it forgets the last result. A failed request is repeated as soon as
 * the connection is back. `debounceMs` debounces a text that is being typed.
 */
export function useQuery<Value>(
  key: QueryKey,
  request: () => Promise<Value>,
  debounceMs = 0,
): QueryResult<Value> {
  const { startRequest, result, reload } = useQueryRequest(key, request, debounceMs);
  useEffect(startRequest, [startRequest]);
  return {
    status: result && result.key === key ? result.status : 'loading',
    value: result?.value ?? null,
    retry: () => void reload(),
  };
}
