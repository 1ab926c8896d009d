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

type QueryOutcome<Value> = { status: 'success'; value: Value } | { status: 'error'; reason: unknown };

/**
 * Sends requests until there is a response: what has failed, or hangs on a dead connection, is requested
 * again as soon as the connection is back.
 */
function startQuery<Value>(request: () => Promise<Value>, onEnd: (end: QueryOutcome<Value>) => void) {
  const answers = createStaleResponseGuard();
  /** Number of requests for a value, and the latest of them that was satisfied. */
  let wanted = 0;
  let answered = 0;
  /** Only the failure of the latest attempt counts. */
  let attempts = 0;
  let isOver = false;

  async function attempt() {
    attempts += 1;
    const own = attempts;
    const wish = wanted;
    const take = (value: Value) => {
      answered = Math.max(answered, wish);
      if (!isOver) onEnd({ status: 'success', value });
    };
    await answers.ask(request, take).catch((reason) => {
      if (!isOver && own === attempts && answered < wanted) onEnd({ status: 'error', reason });
    });
  }
  const stopListening = onBackOnline(() => answered < wanted && attempt());
  return {
    send() {
      wanted += 1;
      return attempt();
    },
    outdate: () => answers.outdate(),
    stop() {
      isOver = true;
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

/** Shared by the hooks for server data. `begin` is the effect that sends the request. */
export function useQueryRequest<Value>(key: QueryKey, request: () => Promise<Value>, debounceMs = 0) {
  const isDecoy = useAppLockStore((state) => state.decoyMode);
  const [given, setGiven] = useState<QueryState<Value> | null>(null);
  const asking = useRef<ReturnType<typeof startQuery<Value>> | null>(null);
  const askNow = useStableCallback(request);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another pause is not another question
  const begin: EffectCallback = useCallback(() => {
    if (typeof key !== 'string') return setGiven(null);
    const own = startQuery(askNow, (end) =>
      setGiven((before) => {
        const isSame = before?.key === key && before?.isDecoy === isDecoy;
        return { value: isSame ? before?.value : undefined, ...end, key, isDecoy };
      }),
    );
    asking.current = own;
    const timer = debounceMs > 0 ? setTimeout(own.send, debounceMs) : void own.send();
    return () => {
      clearTimeout(timer);
      own.stop();
      asking.current = null;
    };
  }, [key, isDecoy]);

  /** Sends the request again. Resolves once it has succeeded or failed. */
  const reload = useCallback(async () => {
    setGiven((shown) => shown && { ...shown, status: 'loading' });
    await asking.current?.send();
  }, []);
  return { begin, given: given?.isDecoy === isDecoy ? given : null, setGiven, asking, reload };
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
  const { begin, given, reload } = useQueryRequest(key, request, debounceMs);
  useEffect(begin, [begin]);
  return {
    status: given && given.key === key ? given.status : 'loading',
    value: given?.value ?? null,
    retry: () => void reload(),
  };
}
