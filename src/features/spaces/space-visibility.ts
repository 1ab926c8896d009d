import { apiClient } from '@/session/api-client';

/** Hides again what an earlier run of the app revealed. True when the server had something to hide. */
export async function lockHiddenSpacesOnStart(): Promise<boolean> {
  try {
    const answer = await apiClient.post<{ locked?: boolean }>('/spaces/visibility/lock', {}, { auth: true });
    return answer.locked === true;
  } catch {
    return false; // the next start asks again
  }
}
