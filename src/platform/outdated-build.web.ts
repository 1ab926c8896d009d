import { createListeners } from '@/tools/listeners';

/**
 * A page may stay open for a month. Most screens have separate scripts, and the server has only those of the
 * latest version. A user who opens such a screen for the first time would wait forever.
 */

const { on, emit } = createListeners<[build: string, isAskedAnew: boolean]>();

/**
 * `build` identifies the version of the page. Fires every few seconds while the user waits for a script;
 * `isAskedAnew` is true only when they have just started to wait.
 */
export const onOutdatedBuild = on;

/** The first script of the body contains the names of all others, so its name changes whenever theirs do. */
const ownBuild = () => document.body.querySelector<HTMLScriptElement>('script[src]')?.src ?? '';

const isGone = ({ status, ok, headers }: Response) =>
  status === 404 || status === 410 || (ok && !headers.get('Content-Type')?.includes('javascript'));

/** Scripts that are gone with their version, with the original error. Requesting them again is pointless. */
const gone = new Map<string, unknown>();

/** Checks whether the version is gone, or only the connection failed. */
async function isPageOld(): Promise<boolean> {
  const build = ownBuild();
  const answer = build && (await fetch(build, { method: 'HEAD', cache: 'no-store' }).catch(() => null));
  if (!answer) return false;
  if (isGone(answer)) return true;
  gone.clear(); // the release was rolled back
  return false;
}

/** Call this when a script of the app could not be loaded. */
export async function reportScriptFailure(isAskedAnew: boolean): Promise<void> {
  if (await isPageOld()) emit(ownBuild(), isAskedAnew);
}

/** For a screen opened while its script is missing: listeners may have been notified long ago, or never. */
export function reportMissingScreen(): void {
  if (gone.size > 0) void reportScriptFailure(true);
}

let isAhead = false;

/** Preloads scripts. If they are gone with their version, the page does not have to reload yet. */
export function preloadScripts<Answer>(fetch: () => Promise<Answer>): Promise<Answer> {
  isAhead = true;
  try {
    return fetch();
  } finally {
    isAhead = false;
  }
}

/** Called by every `import()` of the built page. */
type LoadScripts = ((scripts: unknown) => Promise<void>) & object;

const page = globalThis as { __loadBundleAsync?: LoadScripts };
const load = page.__loadBundleAsync;
if (load && !__DEV__) {
  const loadOrTell = async (scripts: unknown) => {
    const isWanted = !isAhead;
    const names = String(scripts);
    if (gone.has(names)) {
      if (isWanted) void reportScriptFailure(false); // the connection may be lost by now, and the page could not reload
      throw gone.get(names);
    }
    try {
      await load(scripts);
    } catch (error) {
      void isPageOld().then((isOld) => {
        if (!isOld) return;
        gone.set(names, error);
        if (isWanted) emit(ownBuild(), true);
      });
      throw error;
    }
  };
  page.__loadBundleAsync = Object.assign(loadOrTell, load);
}
