import { type ComponentType, useEffect, useState } from 'react';
import { preloadScripts, reportScriptFailure } from '@/platform/outdated-build';

const RETRY_MS = 5000;

export interface LazyValue<Value> {
  /** Null until it has been fetched. */
  known(): Value | null;
  /** Loads the value: ahead of its use, or with `isWanted` because the user is already waiting for it. */
  fetch(options?: { isWanted: boolean }): Promise<void>;
}

/** Creates a lazy value: something large with its own script, fetched on first use. */
export function lazyValue<Value>(load: () => Promise<Value>): LazyValue<Value> {
  let value: Value | null = null;
  let fetching: Promise<void> | null = null;
  let isWaitedFor = false;
  let hasFailed = false;

  const untilFetched = async () => {
    while (!value) {
      value = await (isWaitedFor ? load() : preloadScripts(load)).catch(() => null);
      hasFailed = !value;
      if (hasFailed) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  };
  return {
    known: () => value,
    fetch({ isWanted } = { isWanted: false }) {
      isWaitedFor ||= isWanted;
      if (isWanted && hasFailed) void reportScriptFailure(true);
      fetching ??= untilFetched();
      return fetching;
    },
  };
}

/** `isWanted`: nothing can be displayed in its place until it has loaded. */
export function useLazyValue<Value>({ known, fetch }: LazyValue<Value>, isWanted = false): Value | null {
  const [value, setValue] = useState(known);
  useEffect(() => {
    if (!value) void fetch({ isWanted }).then(() => setValue(known));
  }, [value, known, fetch, isWanted]);
  return value;
}

/** Fallback for parts that a page can do without: no one waits for them. */
export const NoFallback = () => null;

/**
 * Creates a lazy component with its own script, fetched on first render. Until then, `Meanwhile` is
 * displayed, or nothing, so call `fetch` earlier where a delay would be noticeable. React's `lazy` would
 * suspend the components around it, and a script that failed to load once would be missing permanently.
 * `isWanted`: the user is waiting for the component.
 */
export function lazyComponent<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Meanwhile?: ComponentType<Props>,
  isWanted = !Meanwhile,
) {
  const part = lazyValue(load);

  function LazyComponent(props: Props) {
    const Part = useLazyValue(part, isWanted) ?? Meanwhile;
    return Part ? <Part {...props} /> : null;
  }
  return Object.assign(LazyComponent, { fetch: part.fetch });
}
