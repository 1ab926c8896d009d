import { createListeners } from '@/tools/listeners';

/**
 * A page may stay open for a month. Most screens have scripts of their own, and the server has those of the newest version
 * only: whoever opens such a screen for the first time would wait for ever.
 */

const { on, tell } = createListeners<[build: string, isAskedAnew: boolean]>();

/**
 * `build` names the version that the page was made of. Called every few seconds while somebody waits for a script;
 * `isAskedAnew` is true only when he has just begun to.
 */
export const onOldPage = on;

/** The first script of the body holds the names of all others, so its own name changes whenever one of theirs does. */
const ownBuild = () => document.body.querySelector<HTMLScriptElement>('script[src]')?.src ?? '';

const isGone = ({ status, ok, headers }: Response) =>
  status === 404 || status === 410 || (ok && !headers.get('Content-Type')?.includes('javascript'));

/** Scripts that went with their version, and how that was noticed: to ask for them again would be in vain. */
const gone = new Map<string, unknown>();

/** The line may have lost a script, or the version is no more. */
async function isPageOld(): Promise<boolean> {
  const build = ownBuild();
  const answer = build && (await fetch(build, { method: 'HEAD', cache: 'no-store' }).catch(() => null));
  if (!answer) return false;
  if (isGone(answer)) return true;
  gone.clear(); // a release was taken back
  return false;
}

/** For whoever could not get a script of the app. */
export async function onScriptFailure(isAskedAnew: boolean): Promise<void> {
  if (await isPageOld()) tell(ownBuild(), isAskedAnew);
}

/** For a screen that is opened while its script is missing: listeners may have heard of that long ago, or not at all. */
export function onScreenMissing(): void {
  if (gone.size > 0) void onScriptFailure(true);
}

let isAhead = false;

/** Fetches scripts before somebody needs them: if they are gone with their version, the page need not be reloaded yet. */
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
    const names = String(scripts);
    if (gone.has(names)) {
      if (isWanted) void onScriptFailure(false); // the line may have gone since, and the page could not come back
      throw gone.get(names);
    }
    try {
      await load(scripts);
    } catch (error) {
      void isPageOld().then((isOld) => {
        if (!isOld) return;
        gone.set(names, error);
        if (isWanted) tell(ownBuild(), true);
      });
      throw error;
    }
  };
  page.__loadBundleAsync = Object.assign(loadOrTell, load);
}
