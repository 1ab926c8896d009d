import { ApiError } from '@/session/api-client';
import { isSpaceLimitReachedError, SPACE_LIMIT_MESSAGE } from './space-limits';

/**
 * Returns why the user cannot join a group, channel or space; `fallback` if the server gives no reason.
 * `notFoundText` is the text for a 404. Callers that join without an invitation pass their own.
 */
export function getJoinErrorMessage(
  error: unknown,
  fallback: string,
  notFoundText = 'Приглашение больше не действует',
): string {
  if (isSpaceLimitReachedError(error)) return SPACE_LIMIT_MESSAGE;
  if (!(error instanceof ApiError)) return fallback;
  if (JSON.stringify(error.body).includes('PARENTAL_SPACE_RESTRICTED')) {
    return 'Ограничение родительского контроля: вступить можно только туда, где управляет родитель';
  }
  return error.status === 404 ? notFoundText : fallback;
}
