import { perWorld } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { refuseDecoy } from '@/core/this-account';
import { apiClient } from '@/session/api-client';

const log = createDevLogger('space-visibility');

/** Never stored: spaces that the code word has revealed are hidden again with the next start. */
const run = perWorld(() => ({ isRevealed: false }));

export const isHiddenSpacesRevealed = (): boolean => run().isRevealed;

/** Fails with a wrong code word. */
export async function unlockHiddenSpaces(codeWord: string): Promise<void> {
  refuseDecoy();
  const memory = run();
  await apiClient.post('/spaces/visibility/unlock', { codeWord }, { auth: true });
  memory.isRevealed = true;
}

/** True when the server has hidden them. */
export async function lockHiddenSpaces(): Promise<boolean> {
  refuseDecoy();
  run().isRevealed = false;
  const answer = await apiClient.post<{ locked?: boolean } | undefined>(
    '/spaces/visibility/lock',
    undefined,
    { auth: true },
  );
  return answer?.locked === true;
}

/** Hides again what an earlier run of the app revealed; false when it could not be asked for. */
export async function lockHiddenSpacesOnStart(): Promise<boolean> {
  try {
    return await lockHiddenSpaces();
  } catch (error) {
    log('revealed spaces not hidden yet', { error });
    return false;
  }
}
