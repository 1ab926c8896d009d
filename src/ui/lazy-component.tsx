import { type ComponentType, useEffect, useState } from 'react';
import { preloadScripts, reportScriptFailure } from '@/platform/outdated-build';

const RETRY_MS = 5000;

export interface LazyValue<Value> {
  /** Null until it has been fetched. */
  getValue(): Value | null;
  /** Loads the value: ahead of its use, or with `isWanted` because the user is already waiting for it. */
  fetch(options?: { isWanted: boolean }): Promise<void>;
}

/** Creates a lazy value: something large with its own script, fetched on first use. */
export function lazyValue<Value>(load: () => Promise<Value>): LazyValue<Value> {
  let value: Value | null = null;
  let fetching: Promise<void> | null = null;
  let isUserWaiting = false;
  let hasFailed = false;

  const loadWithRetry = async () => {
    while (!value) {
      value = await (isUserWaiting ? load() : preloadScripts(load)).catch(() => null);
      hasFailed = !value;
      if (hasFailed) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  };
  return {
    getValue: () => value,
    fetch({ isWanted } = { isWanted: false }) {
      isUserWaiting ||= isWanted;
      if (isWanted && hasFailed) void reportScriptFailure(true);
      fetching ??= loadWithRetry();
      return fetching;
    },
  };
}

/** `isWanted`: nothing can be displayed in its place until it has loaded. */
export function useLazyValue<Value>({ getValue, fetch }: LazyValue<Value>, isWanted = false): Value | null {
  const [value, setValue] = useState(getValue);
  useEffect(() => {
    if (!value) void fetch({ isWanted }).then(() => setValue(getValue));
  }, [value, getValue, fetch, isWanted]);
  return value;
}

/** Fallback for parts that a page can do without: no one waits for them. */
export const NoFallback = () => null;

/**
 * Creates a lazy component with its own script, fetched on first render. Until then, `Placeholder` is
 * displayed, or nothing, so call `fetch` earlier where a delay would be noticeable. React's `lazy` would
 * suspend the components around it, and a script that failed to load once would be missing permanently.
 * `isWanted`: the user is waiting for the component.
 */
export function lazyComponent<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Placeholder?: ComponentType<Props>,
  isWanted = !Placeholder,
) {
  const lazyPart = lazyValue(load);

  function LazyComponent(props: Props) {
    const Part = useLazyValue(lazyPart, isWanted) ?? Placeholder;
    return Part ? <Part {...props} /> : null;
  }
  return Object.assign(LazyComponent, { fetch: lazyPart.fetch });
}
