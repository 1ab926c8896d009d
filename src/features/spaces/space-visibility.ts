import { getSpaces } from '@/api/spaces-api';
import { perAccount } from '@/core/account-store';
import { throwInDecoyMode } from '@/core/current-account';
import { isFirstBrowserTab } from '@/platform/cross-tab-lock';
import { AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { onChannelEvent } from '@/session/server-events';
import { dropHiddenSpacesLocally } from '@/store/conversation-list-store';
import { forgetRevealedSpaces, rememberRevealedSpaces } from '@/store/revealed-spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('space-visibility');

/** Never stored: spaces revealed with the code word are hidden again at the next start. */
const getRunState = perAccount(() => ({ isRevealed: false }));

export const isHiddenSpacesRevealed = (): boolean => getRunState().isRevealed;

/** Rejects if the code word is wrong. */
export async function unlockHiddenSpaces(codeWord: string): Promise<void> {
  const state = getRunState();
  const visibleIds = new Set(useSpacesStore.getState().spaces.map(({ id }) => id));
  await apiClient.post('/spaces/visibility/unlock', { codeWord }, AUTH_IDEMPOTENT);
  state.isRevealed = true;
  try {
    // Record the revealed spaces before any of their data reaches the device, in case the app is killed.
    const spaces = await getSpaces();
    await rememberRevealedSpaces(spaces.map(({ id }) => id).filter((id) => !visibleIds.has(id)));
  } catch (error) {
    if (state === getRunState()) await tryLockHiddenSpaces(); // unrecorded spaces could not be removed later
    throw error;
  }
}

/** Returns whether the server has hidden them. */
export async function lockHiddenSpaces(): Promise<boolean> {
  throwInDecoyMode(); // revealed spaces stay revealed for a user who returns with the real PIN
  getRunState().isRevealed = false;
  const response = await apiClient.post<{ locked?: boolean } | undefined>(
    '/spaces/visibility/lock',
    undefined,
    AUTH_IDEMPOTENT,
  );
  const isLocked = response?.locked === true;
  if (isLocked) await forgetRevealedSpaces();
  return isLocked;
}

/** Does not reject: returns false if the request failed. */
async function tryLockHiddenSpaces(): Promise<boolean> {
  try {
    return await lockHiddenSpaces();
  } catch (error) {
    log('hiding revealed spaces failed', { error });
    return false;
  }
}

/**
 * Hides the spaces that an earlier run of the app revealed, and removes from the device those that were
 * hidden on it while it was offline. Retries on the next connection, unless the code word has revealed the
 * spaces again.
 */
export function rehideRevealedSpaces(): () => void {
  let isDone = false;
  const rehide = async () => {
    if (!isDone) {
      // All tabs of a browser count as one run of the app, so only the first tab does this.
      const isNeeded = !isHiddenSpacesRevealed() && (await isFirstBrowserTab());
      isDone = !isNeeded || (await tryLockHiddenSpaces());
    }
    await dropHiddenSpacesLocally();
  };
  // A failure is retried after reconnecting.
  const rehideQuietly = () => void rehide().catch((error) => log('removing hidden spaces failed', { error }));
  rehideQuietly();
  return onChannelEvent('connected', rehideQuietly);
}
