import { ApiError } from '@/session/api-client';
import { isSpaceLimitReachedError, SPACE_LIMIT_MESSAGE } from './space-limits';

/**
 * Why somebody cannot get into a group, channel or space; `otherwise` where the server does not say it. Without an
 * invitation it is the group itself that is `gone`.
 */
export function joinFailure(
  error: unknown,
  otherwise: string,
  gone = 'Приглашение больше не действует',
): string {
  if (isSpaceLimitReachedError(error)) return SPACE_LIMIT_MESSAGE;
  if (!(error instanceof ApiError)) return otherwise;
  if (JSON.stringify(error.body).includes('PARENTAL_SPACE_RESTRICTED')) {
    return 'Ограничение родительского контроля: вступить можно только туда, где управляет родитель';
  }
  return error.status === 404 ? gone : otherwise;
}
