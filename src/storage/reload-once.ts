import { reloadPage } from '@/platform/app-state';
import { readSessionStorage, writeSessionStorage } from '@/platform/session-storage';

/** By then the page is closed, unless the user has cancelled the reload. */
const RELOAD_TIMEOUT_MS = 30_000;

/**
 * Reloads the page to get a new engine. Only once per problem, or the app would reload forever. Resolves only
 * if there is no page to reload, it was tried before, or the page stays.
 */
export async function reloadOnce(problemKey: string): Promise<void> {
  if (readSessionStorage(problemKey) || !writeSessionStorage(problemKey, '1')) return;
  if (reloadPage()) await new Promise((resolve) => setTimeout(resolve, RELOAD_TIMEOUT_MS));
}
