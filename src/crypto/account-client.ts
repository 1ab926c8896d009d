import { getActiveAccountScope } from '@/core/account-scope';
import { createSignInGuard } from '@/core/current-account';
import { AUTH_IN_DECOY_MODE, apiClient } from '@/session/api-client';

/**
 * Work started for one user must not end up in the database, the key store or the backup of the next.
 * Requests reject if the account changes before they are sent or answered. Call
 * `throwIfChanged` before a write that follows any other wait.
 */
export interface AccountClient {
  /** The id of the signed-in user. */
  userId: string | null;
  throwIfChanged(): void;
  get<T>(path: string): Promise<T>;
  post<T = unknown>(path: string, body: object): Promise<T>;
  put<T = unknown>(path: string, body: object): Promise<T>;
}

export function createAccountClient(): AccountClient {
  const throwIfChanged = createSignInGuard();
  const request = async <T>(send: () => Promise<T>): Promise<T> => {
    throwIfChanged();
    const response = await send();
    throwIfChanged();
    return response;
  };
  return {
    userId: getActiveAccountScope(),
    throwIfChanged,
    get: <T>(path: string) => request(() => apiClient.get<T>(path, AUTH_IN_DECOY_MODE)),
    post: <T>(path: string, body: object) => request(() => apiClient.post<T>(path, body, AUTH_IN_DECOY_MODE)),
    put: <T>(path: string, body: object) => request(() => apiClient.put<T>(path, body, AUTH_IN_DECOY_MODE)),
  };
}
