import { getActiveAccountScope, onAccountScopeChange } from '@/core/account-scope';
import { apiClient } from '@/session/api-client';

const AUTH = { auth: true };

/** Replaced whenever somebody signs in or out. */
let signIn = {};
onAccountScopeChange(() => {
  signIn = {};
});

export class AccountChangedError extends Error {
  override name = 'AccountChangedError';
  constructor() {
    super('The account has changed meanwhile');
  }
}

/**
 * What was begun for one person must not end in the database, the key store or the backup of the next.
 * Requests fail when the account changes before they are sent or answered; `check` does the same before a
 * write that follows other waiting.
 */
export interface AccountWork {
  /** The signed-in person's id. */
  userId: string | null;
  check(): void;
  get<T>(path: string): Promise<T>;
  post<T = unknown>(path: string, body: object): Promise<T>;
  put<T = unknown>(path: string, body: object): Promise<T>;
}

export function beginAccountWork(): AccountWork {
  const begunUnder = signIn;
  const check = () => {
    if (signIn !== begunUnder) throw new AccountChangedError();
  };
  const request = async <T>(send: () => Promise<T>): Promise<T> => {
    check();
    const answer = await send();
    check();
    return answer;
  };
  return {
    userId: getActiveAccountScope(),
    check,
    get: <T>(path: string) => request(() => apiClient.get<T>(path, AUTH)),
    post: <T>(path: string, body: object) => request(() => apiClient.post<T>(path, body, AUTH)),
    put: <T>(path: string, body: object) => request(() => apiClient.put<T>(path, body, AUTH)),
  };
}

/**
 * State that belongs to the signed-in account. Ask for it once at the start of a piece of work: when the
 * account changes, late answers then land in an object that nobody reads any more.
 */
export function perAccount<State extends object>(create: () => State): () => State {
  let state: State | null = null;
  onAccountScopeChange(() => {
    state = null;
  });
  return () => {
    state ??= create();
    return state;
  };
}
