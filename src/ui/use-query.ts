import { type EffectCallback, useCallback, useEffect, useRef, useState } from 'react';
import { onBackOnline } from '@/session/server-events';
import { useAppLockStore } from '@/store/app-lock-store';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import type { QueryStatus } from './query-status';
import { useStableCallback } from './use-stable-callback';

export interface QueryResult<Value> {
  status: QueryStatus;
  /** The latest value, even if it belongs to the previous key. Null if there is none. */
  value: Value | null;
  /** For a user who does not want to wait until the connection is back. */
  retry(): void;
}

type QueryOutcome<Value> = { status: 'success'; value: Value } | { status: 'error'; reason: unknown };

/**
 * Sends requests until there is a response: a request that failed, or hangs on a dead connection, is repeated
 * as soon as the connection is back.
 */
function startQuery<Value>(request: () => Promise<Value>, onOutcome: (outcome: QueryOutcome<Value>) => void) {
  const responseGuard = createStaleResponseGuard();
  /** The number of the latest call of `send`. Each call requests a value, which may take several attempts. */
  let latestSend = 0;
  /** The number of the latest call of `send` that has received its value. */
  let latestFulfilledSend = 0;
  let latestAttempt = 0;
  let isStopped = false;
  const isPending = () => latestFulfilledSend < latestSend;

  async function attempt() {
    latestAttempt += 1;
    const attemptNumber = latestAttempt;
    const sendNumber = latestSend;
    const onSuccess = (value: Value) => {
      latestFulfilledSend = Math.max(latestFulfilledSend, sendNumber);
      if (!isStopped) onOutcome({ status: 'success', value });
    };
    await responseGuard.request(request, onSuccess).catch((reason) => {
      const isLatest = attemptNumber === latestAttempt;
      if (!isStopped && isLatest && isPending()) onOutcome({ status: 'error', reason });
    });
  }
  const stopListening = onBackOnline(() => isPending() && attempt());
  return {
    send() {
      latestSend += 1;
      return attempt();
    },
    invalidate: () => responseGuard.invalidate(),
    stop() {
      isStopped = true;
      stopListening();
    },
  };
}

/** Identifies everything that the result depends on. No request is sent while it is null or undefined. */
export type QueryKey = string | null | undefined;

interface QueryState<Value> {
  status: QueryStatus;
  value?: Value;
  /** The reason for the failure. */
  reason?: unknown;
  key: string;
  /** Whether the decoy chats were displayed. */
  isDecoy: boolean;
}

/** Shared by the hooks for server data. `startRequest` is the effect that sends the request. */
export function useQueryRequest<Value>(key: QueryKey, request: () => Promise<Value>, debounceMs = 0) {
  const isDecoy = useAppLockStore((state) => state.decoyMode);
  const [result, setResult] = useState<QueryState<Value> | null>(null);
  const activeQuery = useRef<ReturnType<typeof startQuery<Value>> | null>(null);
  const sendRequest = useStableCallback(request);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a different debounce time needs no new request
  const startRequest: EffectCallback = useCallback(() => {
    if (typeof key !== 'string') return setResult(null);
    const query = startQuery(sendRequest, (outcome) =>
      setResult((previous) => {
        const isSameQuery = previous?.key === key && previous?.isDecoy === isDecoy;
        return { value: isSameQuery ? previous?.value : undefined, ...outcome, key, isDecoy };
      }),
    );
    activeQuery.current = query;
    let timer: ReturnType<typeof setTimeout> | undefined;
    if (debounceMs > 0) timer = setTimeout(query.send, debounceMs);
    else void query.send();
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
 * Queries the server. Without a key, it forgets the last result. A failed request is repeated as soon as the
 * connection is back. `debounceMs` debounces a text that is being typed.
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
