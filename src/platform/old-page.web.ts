import { createListeners } from '@/tools/listeners';

/**
 * A page may stay open for a month. Most screens have scripts of their own, and the server has those of the newest version
 * only: whoever opens such a screen for the first time would wait for ever.
 */

const { on, tell: tellOldPage } = createListeners<[build: string]>();

/** `build` names the version that the page was made of. */
export const onOldPage = on;

const isGone = ({ status, ok, headers }: Response) =>
  status === 404 || status === 410 || (ok && !headers.get('Content-Type')?.includes('javascript'));

/** For whoever could not get a script of the app. The line may have lost it, or the version is no more. */
export async function onScriptFailure(): Promise<void> {
  // The first script of the body knows the names of all others, and is renamed with each of them.
  const build = document.body.querySelector<HTMLScriptElement>('script[src]')?.src;
  if (!build) return;
  const answer = await fetch(build, { method: 'HEAD', cache: 'no-store' }).catch(() => null);
  if (answer && isGone(answer)) tellOldPage(build);
}

let isAhead = false;

/** Fetches scripts that nobody waits for yet: a page whose version is gone goes on as it is until somebody does. */
export function fetchAhead<Answer>(fetch: () => Promise<Answer>): Promise<Answer> {
  isAhead = true;
  try {
    return fetch();
  } finally {
    isAhead = false;
  }
}

/** Each `import()` of the built page comes here. */
type LoadScripts = ((scripts: unknown) => Promise<void>) & object;

const page = globalThis as { __loadBundleAsync?: LoadScripts };
const load = page.__loadBundleAsync;
if (load && !__DEV__) {
  const loadOrTell = async (scripts: unknown) => {
    const isWanted = !isAhead;
    try {
      await load(scripts);
    } catch (error) {
      if (isWanted) void onScriptFailure();
      throw error;
    }
  };
  page.__loadBundleAsync = Object.assign(loadOrTell, load);
}
