import { createListeners } from '../tools/listeners';
import { createSignInCheck } from './account-scope';

let userId: string | null = null;
let decoyMode = false;
/** Incremented on every switch between the real and the decoy chats. */
let modeChangeCount = 0;
const modeChanges = createListeners();

/** Null without a session. */
export const ownUserId = (): string | null => userId;

/** Returns true when the app was opened with the decoy PIN and shows the decoy chats. */
export const isDecoyMode = (): boolean => decoyMode;

/**
 * Throws like a request without a network while the decoy chats are shown: nothing from the real account may
 * appear there.
 */
export function throwInDecoyMode() {
  if (decoyMode) throw new TypeError('Network request failed');
}

/** Only the session store calls this. */
export function setOwnUserId(id: string | null) {
  userId = id;
}

/** Only the app lock store calls this. */
export function setDecoyMode(isOn: boolean) {
  if (isOn === decoyMode) return;
  decoyMode = isOn;
  modeChangeCount += 1;
  modeChanges.emit();
}

/** Fires when the mode changes: a PIN has opened the real chats or the decoy ones. */
export const onDecoyModeChange = modeChanges.on;

/** Returns a function that reports whether the account and mode have stayed the same since this call. */
export function createAccountCheck(): () => boolean {
  const isSameSignIn = createSignInCheck();
  const initialCount = modeChangeCount;
  return () => isSameSignIn() && modeChangeCount === initialCount;
}

/**
 * Like `createAccountCheck`, for messages that are still being prepared: if the decoy PIN has hidden the real
 * chats since this call, the returned function first waits until they are back.
 */
export function createAccountWait(): () => Promise<boolean> {
  const isSameAccount = createAccountCheck();
  if (decoyMode) return async () => isSameAccount();
  const isSameSignIn = createSignInCheck();
  return async () => {
    if (decoyMode) await waitForModeChange();
    return isSameSignIn();
  };
}

const waitForModeChange = () =>
  new Promise<void>((resolve) => {
    const unsubscribe = modeChanges.on(() => {
      unsubscribe();
      resolve();
    });
  });

/** A response that arrived after the account or mode had changed. */
export class AccountChangedError extends Error {
  constructor() {
    super('The account has changed since the request');
    this.name = 'AccountChangedError';
  }
}

const createGuard = (isUnchanged: () => boolean) => () => {
  if (!isUnchanged()) throw new AccountChangedError();
};

/**
 * Returns a function that throws once the sign-in has changed: the next user's database may contain the same
 * chats.
 */
export const createSignInGuard = (): (() => void) => createGuard(createSignInCheck());

/** Like `createSignInGuard`, but also throws when the mode has changed: real and decoy chats must not mix. */
export const createAccountGuard = (): (() => void) => createGuard(createAccountCheck());

/** Waits for a response and rejects if the account or mode has changed in the meantime. */
export async function rejectIfAccountChanged<T>(promise: Promise<T>): Promise<T> {
  const guard = createAccountGuard();
  const result = await promise;
  guard();
  return result;
}
