/**
 * A page may stay open for a month. Most screens have separate scripts, and the server has only those of the
 * latest version. A user who opens such a screen for the first time would wait forever.
 */
import { createListeners } from '@/tools/listeners';

const { on, emit } = createListeners<[build: string, isNewRequest: boolean]>();

/**
 * `build` identifies the version of the page. Fires again and again while the user waits for a script;
 * `isNewRequest` is true only when they have just started to wait.
 */
export const onOutdatedBuild = on;

/** The first script of the body contains the names of all others, so its name changes whenever theirs do. */
const getPageBuild = () => document.body.querySelector<HTMLScriptElement>('script[src]')?.src ?? '';

const isMissing = ({ status, ok, headers }: Response) =>
  status === 404 || status === 410 || (ok && !headers.get('Content-Type')?.includes('javascript'));

/**
 * Scripts that the server no longer has, with the error of the first attempt. Requesting them again is
 * pointless.
 */
const missingScripts = new Map<string, unknown>();

/** Returns whether the server no longer has this version. False if only the connection failed. */
async function isBuildOutdated(): Promise<boolean> {
  const build = getPageBuild();
  const response = build && (await fetch(build, { method: 'HEAD', cache: 'no-store' }).catch(() => null));
  if (!response) return false;
  if (isMissing(response)) return true;
  missingScripts.clear(); // the release was rolled back
  return false;
}

/** Call this when a script of the app could not be loaded. */
export async function reportScriptFailure({ isNewRequest }: { isNewRequest: boolean }): Promise<void> {
  if (await isBuildOutdated()) emit(getPageBuild(), isNewRequest);
}

/** For a screen opened while its script is missing: listeners may have been notified long ago, or never. */
export function reportMissingScreen(): void {
  if (missingScripts.size > 0) void reportScriptFailure({ isNewRequest: true });
}

let isPreloading = false;

/** Preloads scripts. If the server no longer has them, the page does not have to reload yet. */
export function preloadScripts<Result>(fetch: () => Promise<Result>): Promise<Result> {
  isPreloading = true;
  try {
    return fetch();
  } finally {
    isPreloading = false;
  }
}

/** Called by every `import()` of the built page. */
type LoadScripts = ((scripts: unknown) => Promise<void>) & object;

const scope = globalThis as { __loadBundleAsync?: LoadScripts };
const load = scope.__loadBundleAsync;
if (load && !__DEV__) {
  const loadOrReport = async (scripts: unknown) => {
    const isUserWaiting = !isPreloading;
    const names = String(scripts);
    if (missingScripts.has(names)) {
      // Checks again: the connection may be lost by now, and the page could not reload.
      if (isUserWaiting) void reportScriptFailure({ isNewRequest: false });
      throw missingScripts.get(names);
    }
    try {
      await load(scripts);
    } catch (error) {
      void isBuildOutdated().then((isOutdated) => {
        if (!isOutdated) return;
        missingScripts.set(names, error);
        if (isUserWaiting) emit(getPageBuild(), /* isNewRequest */ true);
      });
      throw error;
    }
  };
  scope.__loadBundleAsync = Object.assign(loadOrReport, load);
}
