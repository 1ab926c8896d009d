import { type ComponentType, useEffect, useState } from 'react';
import { preloadScripts, reportScriptFailure } from '@/platform/outdated-build';
import { onBackOnline } from '@/session/server-events';

/** The first pause after a failure. Each further one is twice as long, up to a limit. */
const FIRST_RETRY_MS = 5000;
const LAST_RETRY_MS = 60_000;
/** The limit for what the user has needed. */
const LAST_URGENT_RETRY_MS = 15_000;

interface FetchOptions {
  /** False if the value is only prefetched, or a placeholder will do until it has loaded. */
  isUserWaiting: boolean;
}

export interface LazyValue<Value> {
  /** Null until it has been fetched. */
  getValue(): Value | null;
  fetch(options?: FetchOptions): Promise<void>;
}

/** Creates a lazy value: something large with its own script, fetched on first use. */
export function lazyValue<Value>(load: () => Promise<Value>): LazyValue<Value> {
  let value: Value | null = null;
  let fetching: Promise<void> | null = null;
  let isUrgent = false;
  let hasFailed = false;
  let retryNow = () => {};

  const loadWithRetry = async () => {
    const stopListening = onBackOnline(() => retryNow());
    let pauseMs = FIRST_RETRY_MS;
    while (!value) {
      value = await (isUrgent ? load() : preloadScripts(load)).catch(() => null);
      hasFailed = !value;
      if (!hasFailed) break;
      await new Promise<void>((resolve) => {
        setTimeout(resolve, pauseMs);
        pauseMs = Math.min(pauseMs * 2, isUrgent ? LAST_URGENT_RETRY_MS : LAST_RETRY_MS);
        retryNow = () => {
          pauseMs = FIRST_RETRY_MS;
          resolve();
        };
      });
    }
    stopListening();
  };
  return {
    getValue: () => value,
    fetch({ isUserWaiting } = { isUserWaiting: false }) {
      isUrgent ||= isUserWaiting;
      if (isUserWaiting && hasFailed) {
        void reportScriptFailure({ isNewRequest: true });
        retryNow();
      }
      fetching ??= loadWithRetry();
      return fetching;
    },
  };
}

export function useLazyValue<Value>(
  { getValue, fetch }: LazyValue<Value>,
  { isUserWaiting }: FetchOptions = { isUserWaiting: false },
): Value | null {
  const [value, setValue] = useState(getValue);
  useEffect(() => {
    if (!value) void fetch({ isUserWaiting }).then(() => setValue(getValue));
  }, [value, getValue, fetch, isUserWaiting]);
  return value;
}

/** Fallback for parts that a page can do without: no one waits for them. */
export const NoFallback = () => null;

/**
 * Creates a lazy component with its own script, fetched on first render. Until then, `Placeholder` is
 * displayed, or nothing, so call `fetch` earlier where a delay would be noticeable. React's `lazy` would
 * suspend the components around it, and a script that failed to load once would be missing permanently.
 */
export function lazyComponent<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Placeholder?: ComponentType<Props>,
  options: FetchOptions = { isUserWaiting: !Placeholder },
) {
  const lazyContent = lazyValue(load);

  function LazyComponent(props: Props) {
    const Content = useLazyValue(lazyContent, options) ?? Placeholder;
    return Content ? <Content {...props} /> : null;
  }
  return Object.assign(LazyComponent, { fetch: lazyContent.fetch });
}
