import { ApiError } from '@/session/api-client';

export const SPACE_LIMIT_MESSAGE =
  'У вас уже 3 пространства — это максимум. Выйдите из одного, чтобы создать новое или вступить в другое.';
export const SPACE_LIMIT_FOR_INVITEE_MESSAGE =
  'У этого человека уже 3 пространства — превышен лимит, пригласить не получится.';

const hasErrorCode = (error: unknown, code: string) =>
  error instanceof ApiError && error.status === 403 && error.body?.message === code;

export const isSpaceLimitReachedError = (error: unknown) => hasErrorCode(error, 'SPACE_LIMIT_REACHED');
export const isSpaceLimitReachedForInviteeError = (error: unknown) =>
  hasErrorCode(error, 'SPACE_LIMIT_REACHED_FOR_INVITEE');
