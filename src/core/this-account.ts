import { createListeners } from '../tools/listeners';
import { signInWatch } from './account-scope';

let userId: string | null = null;
let decoyMode = false;
/** Raised with every change between the real chats and the made-up ones. */
let worldNumber = 0;
const worldChanges = createListeners();

/** Null without a session. */
export const ownUserId = (): string | null => userId;

/** The app was opened with the decoy PIN and shows made-up chats. */
export const isDecoyMode = (): boolean => decoyMode;

/** Behind the decoy PIN nothing may come from the real account: fails there like a request without a network. */
export function refuseDecoy() {
  if (decoyMode) throw new TypeError('Network request failed');
}

/** Only the session store calls this. */
export function setOwnUserId(id: string | null) {
  userId = id;
}

/** Only the store of the app lock calls this. */
export function setDecoyMode(isOn: boolean) {
  if (isOn === decoyMode) return;
  decoyMode = isOn;
  worldNumber += 1;
  worldChanges.tell();
}

/** The PIN has opened the other world: the real chats, or the made-up ones. */
export const onDecoyModeChange = worldChanges.on;

/** The answer tells later whether the same chats of the same person have been on show all the time. */
export function accountWatch(): () => boolean {
  const isSameSignIn = signInWatch();
  const begunIn = worldNumber;
  return () => isSameSignIn() && worldNumber === begunIn;
}

/** An answer that was asked for by somebody who has signed out since. */
export class LateAnswerError extends Error {
  constructor() {
    super('The account has changed since the request');
    this.name = 'LateAnswerError';
  }
}

const guardOf = (isInTime: () => boolean) => () => {
  if (!isInTime()) throw new LateAnswerError();
};

/** The answer throws as soon as somebody else is signed in: their database may hold the same chats. */
export const signInGuard = (): (() => void) => guardOf(signInWatch());

/** Throws also when the PIN has opened the other chats: nothing of the ones may appear among the others. */
export const accountGuard = (): (() => void) => guardOf(accountWatch());

/** Waits for an answer and refuses it when another account, or the other chats, have taken the stage meanwhile. */
export async function forThisAccount<T>(answer: Promise<T>): Promise<T> {
  const guard = accountGuard();
  const result = await answer;
  guard();
  return result;
}
