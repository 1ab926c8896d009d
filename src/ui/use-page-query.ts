import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { LOADING_FAILED } from './query-status';
import { type QueryKey, useQueryRequest } from './use-query';

/** Props for `Waiting`, or for a notice above a page that is already displayed. */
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
  change(edit: (shown: Value) => Value): void;
}

/**
 * Loads the content of a page that only the server has. Sends a request whenever the user comes to the page,
 * and repeats a failed one after reconnecting or when the user retries. The question identifies the content,
 * for example by an ID.
 */
export function usePageQuery<Value>(
  key: QueryKey,
  request: () => Promise<Value>,
  failure: string | ((reason: unknown) => string) = LOADING_FAILED,
): PageQuery<Value> {
  const { begin, given, setGiven, asking, reload } = useQueryRequest(key, request);
  useFocusEffect(begin);

  const change = useCallback(
    (edit: (shown: Value) => Value) => {
      asking.current?.outdate();
      setGiven((shown) => (shown?.value === undefined ? shown : { ...shown, value: edit(shown.value) }));
    },
    [asking, setGiven],
  );
  const own = given && given.key === key ? given : null;
  const explain = () => (typeof failure === 'function' ? failure(own?.reason) : failure);
  return {
    value: own?.value,
    loadError: { failure: own?.status === 'error' ? explain() : null, onRetry: () => void reload() },
    reload,
    change,
  };
}
