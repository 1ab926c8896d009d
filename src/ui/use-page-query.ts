import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { LOADING_FAILED } from './query-status';
import { type QueryKey, useQueryRequest } from './use-query';

/** Props for `LoadingPlaceholder`, or for a notice above a page that is already displayed. */
export interface LoadErrorProps {
  /** Why the content failed to load. Null while it is loading, and once it has loaded. */
  failure: string | null;
  onRetry(): void;
}

export interface PageQuery<Value> {
  /** As last returned by the server, or changed here since. Undefined until then, as null may be a result. */
  value: Value | undefined;
  loadError: LoadErrorProps;
  /** Loads the content again. Resolves once that has succeeded or failed. */
  reload(): Promise<void>;
  /** Applies a change that the server has confirmed. Responses to earlier requests are ignored. */
  change(edit: (current: Value) => Value): void;
}

/**
 * Loads the content of a page that only the server has. Sends a request whenever the user comes to the page,
 * and repeats a failed one after reconnecting or when the user retries. `key` identifies the content, for
 * example by an ID.
 */
export function usePageQuery<Value>(
  key: QueryKey,
  request: () => Promise<Value>,
  failure: string | ((reason: unknown) => string) = LOADING_FAILED,
): PageQuery<Value> {
  const { startRequest, result, setResult, activeQuery, reload } = useQueryRequest(key, request);
  useFocusEffect(startRequest);

  const change = useCallback(
    (edit: (current: Value) => Value) => {
      activeQuery.current?.invalidate();
      setResult((previous) =>
        previous?.value === undefined ? previous : { ...previous, value: edit(previous.value) },
      );
    },
    [activeQuery, setResult],
  );
  const current = result && result.key === key ? result : null;
  const getFailure = () => (typeof failure === 'function' ? failure(current?.reason) : failure);
  return {
    value: current?.value,
    loadError: { failure: current?.status === 'error' ? getFailure() : null, onRetry: () => void reload() },
    reload,
    change,
  };
}
