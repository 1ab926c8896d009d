import { type ComponentType, useEffect, useState } from 'react';

const RETRY_MS = 5000;

/**
 * A part of the app with a script of its own, fetched when it is first drawn. Nothing stands in its place until then,
 * so `fetch` it before that where a wait would be seen. React's `lazy` would hold back what is drawn around it, and a
 * script that could not be had once would be missing for good.
 */
export function fetchedLater<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let part: ComponentType<Props> | null = null;
  let fetching: Promise<void> | null = null;

  const untilFetched = async () => {
    while (!part) {
      part = await load().catch(() => null);
      if (!part) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  };
  const fetch = () => {
    fetching ??= untilFetched();
    return fetching;
  };

  // biome-ignore lint/correctness/noComponentHookFactories: made once a module, as by React's `lazy`
  function FetchedLater(props: Props) {
    const [Part, setPart] = useState(() => part);
    useEffect(() => {
      if (!Part) void fetch().then(() => setPart(() => part));
    }, [Part]);
    return Part ? <Part {...props} /> : null;
  }
  return Object.assign(FetchedLater, { fetch });
}
