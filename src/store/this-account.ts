import { getActiveAccountScope } from '@/session/account-scope';
import { useAppLockStore } from '@/store/app-lock-store';
import { useAuthStore } from '@/store/auth-store';

export const ownUserId = (): string | null => useAuthStore.getState().user?.id ?? null;

export const isDecoyMode = (): boolean => useAppLockStore.getState().decoyMode;

/** An answer that was asked for by somebody who has signed out since. */
export class LateAnswerError extends Error {
  constructor() {
    super('The account has changed since the request');
    this.name = 'LateAnswerError';
  }
}

/** The answer throws as soon as somebody else is signed in: their database may hold the same chats. */
export function signInGuard(): () => void {
  const scope = getActiveAccountScope();
  return () => {
    if (getActiveAccountScope() !== scope) throw new LateAnswerError();
  };
}

/** Throws also while the decoy data is shown: nothing of the real chats may appear among it. */
export function accountGuard(): () => void {
  const checkSignIn = signInGuard();
  return () => {
    checkSignIn();
    if (isDecoyMode()) throw new LateAnswerError();
  };
}

/** Waits for an answer and refuses it when another account, or the decoy data, has taken the stage meanwhile. */
export async function forThisAccount<T>(answer: Promise<T>): Promise<T> {
  const guard = accountGuard();
  const result = await answer;
  guard();
  return result;
}
