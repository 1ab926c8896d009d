import { getSpaces } from '@/api/spaces-api';
import { perAccount } from '@/core/account-store';
import { refuseDecoy } from '@/core/this-account';
import { isFirstPage } from '@/platform/cross-tab-lock';
import { apiClient, REPEATABLE } from '@/session/api-client';
import { onChannelEvent } from '@/session/server-events';
import { dropHiddenSpacesLocally } from '@/store/conversation-list-store';
import { forgetRevealedSpaces, rememberRevealedSpaces } from '@/store/revealed-spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('space-visibility');

/** Never stored: spaces that the code word has revealed are hidden again with the next start. */
const run = perAccount(() => ({ isRevealed: false }));

export const isHiddenSpacesRevealed = (): boolean => run().isRevealed;

/** Fails with a wrong code word. */
export async function unlockHiddenSpaces(codeWord: string): Promise<void> {
  const memory = run();
  const before = new Set(useSpacesStore.getState().spaces.map(({ id }) => id));
  await apiClient.post('/spaces/visibility/unlock', { codeWord }, REPEATABLE);
  memory.isRevealed = true;
  try {
    // Before any of them is on the device: the app may end at any time.
    const spaces = await getSpaces();
    await rememberRevealedSpaces(spaces.map(({ id }) => id).filter((id) => !before.has(id)));
  } catch (error) {
    if (memory === run()) await hideQuietly(); // what nobody remembers could not be taken off the device
    throw error;
  }
}

/** True when the server has hidden them. */
export async function lockHiddenSpaces(): Promise<boolean> {
  refuseDecoy(); // what is revealed stays so for who comes back with the real PIN
  run().isRevealed = false;
  const answer = await apiClient.post<{ locked?: boolean } | undefined>(
    '/spaces/visibility/lock',
    undefined,
    REPEATABLE,
  );
  const isLocked = answer?.locked === true;
  if (isLocked) await forgetRevealedSpaces();
  return isLocked;
}

/** False when it could not be asked for. */
async function hideQuietly(): Promise<boolean> {
  try {
    return await lockHiddenSpaces();
  } catch (error) {
    log('revealed spaces not hidden yet', { error });
    return false;
  }
}

/**
 * Hides again what an earlier run of the app revealed, and takes off the device what was hidden on it while it was away.
 * Without a connection the next one tries again, unless the code word has revealed the spaces anew.
 */
export function keepHiddenSpacesAway(): () => void {
  let isLocked = false;
  const follow = async () => {
    // All pages of a browser are one run of the app.
    const isDone = isLocked || isHiddenSpacesRevealed() || !(await isFirstPage());
    isLocked = isDone || (await hideQuietly());
    await dropHiddenSpacesLocally();
  };
  const followQuietly = () => void follow().catch((error) => log('hidden spaces not removed', { error })); // until the next connection
  followQuietly();
  return onChannelEvent('connected', followQuietly);
}
