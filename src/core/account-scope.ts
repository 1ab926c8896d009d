import { createListeners } from '../tools/listeners';

/** The id of the signed-in user. Names the local database and the key store's entries. */
let activeScope: string | null = null;
/** Identifies the sign-in: a new object after every sign-in and sign-out. */
let signIn = {};
const changes = createListeners<[scope: string | null]>();

/** Only the session store calls this. */
export function setActiveAccountScope(scope: string | null) {
  if (scope === activeScope) return;
  activeScope = scope;
  signIn = {};
  changes.emit(scope);
}

export function getActiveAccountScope(): string | null {
  return activeScope;
}

/** Returns a function that reports whether the sign-in has stayed the same since this call. */
export function createSignInCheck(): () => boolean {
  const initialSignIn = signIn;
  return () => signIn === initialSignIn;
}

/** Resolves with the current scope, or with the next one that is set, however long that takes. */
export function waitForAccountScope(): Promise<string> {
  if (activeScope) return Promise.resolve(activeScope);
  return new Promise((resolve) => {
    const unsubscribe = onAccountScopeChange((scope) => {
      if (!scope) return;
      unsubscribe();
      resolve(scope);
    });
  });
}

/** Listeners run synchronously, so no other code runs between a change and its notification. */
export const onAccountScopeChange = changes.on;

/** Makes a scope safe for names of files and entries. */
export function sanitizeAccountScope(scope: string): string {
  return scope.replace(/[^A-Za-z0-9_-]/g, '_');
}
