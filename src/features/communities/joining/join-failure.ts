import { ApiError } from '@/session/api-client';
import { isSpaceLimitReachedError, SPACE_LIMIT_MESSAGE } from './space-limits';

/** Why somebody cannot get into a group, channel or space; `otherwise` where the server does not say it. */
export function joinFailure(error: unknown, otherwise: string): string {
  if (isSpaceLimitReachedError(error)) return SPACE_LIMIT_MESSAGE;
  if (!(error instanceof ApiError)) return otherwise;
  if (JSON.stringify(error.body).includes('PARENTAL_SPACE_RESTRICTED')) {
    return 'Ограничение родительского контроля: вступить можно только туда, где управляет родитель';
  }
  return error.status === 404 ? 'Приглашение больше не действует' : otherwise;
}
