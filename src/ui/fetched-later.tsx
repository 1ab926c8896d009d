import { type ComponentType, useEffect, useState } from 'react';
import { fetchAhead, onScriptFailure } from '@/platform/old-page';

const RETRY_MS = 5000;

export interface FetchedValue<Value> {
  /** Null until it was fetched. */
  known(): Value | null;
  /** Ahead of its use, unless somebody waits for it. */
  fetch(options?: { isWanted: boolean }): Promise<void>;
}

/** Something large with a script of its own, fetched when it is first used. */
export function valueFetchedLater<Value>(load: () => Promise<Value>): FetchedValue<Value> {
  let value: Value | null = null;
  let fetching: Promise<void> | null = null;
  let isWaitedFor = false;
  let hasFailed = false;

  const untilFetched = async () => {
    while (!value) {
      value = await (isWaitedFor ? load() : fetchAhead(load)).catch(() => null);
      hasFailed = !value;
      if (hasFailed) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  };
  return {
    known: () => value,
    fetch({ isWanted } = { isWanted: false }) {
      isWaitedFor ||= isWanted;
      if (isWanted && hasFailed) void onScriptFailure(true);
      fetching ??= untilFetched();
      return fetching;
    },
  };
}

/** `isWanted`: nothing can stand in its place until it has come. */
export function useFetchedValue<Value>(
  { known, fetch }: FetchedValue<Value>,
  isWanted = false,
): Value | null {
  const [value, setValue] = useState(known);
  useEffect(() => {
    if (!value) void fetch({ isWanted }).then(() => setValue(known));
  }, [value, known, fetch, isWanted]);
  return value;
}

/** Stands in the place of what a page can do without: nobody waits for it. */
export const Nothing = () => null;

/**
 * A part of the app with a script of its own, fetched when it is first drawn. Until then `Meanwhile` stands in its place
 * or nothing does, so `fetch` it before that where a wait would be seen. React's `lazy` would hold back what is drawn
 * around it, and a script that could not be had once would be missing for good. `isWanted`: somebody waits for the part.
 */
export function fetchedLater<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Meanwhile?: ComponentType<Props>,
  isWanted = !Meanwhile,
) {
  const part = valueFetchedLater(load);

  function FetchedLater(props: Props) {
    const Part = useFetchedValue(part, isWanted) ?? Meanwhile;
    return Part ? <Part {...props} /> : null;
  }
  return Object.assign(FetchedLater, { fetch: part.fetch });
}
