import { ApiError } from '@/session/api-client';

/** `otherwise`: where it is not for parental control. */
export const joinFailure = (error: unknown, otherwise: string) =>
  error instanceof ApiError && JSON.stringify(error.body).includes('PARENTAL_SPACE_RESTRICTED')
    ? 'Ограничение родительского контроля: вступить можно только туда, где управляет родитель'
    : otherwise;

/** Invitations know two forms only, also beside 2. */
export const memberCountText = (count: number) => `${count} ${count === 1 ? 'участник' : 'участников'}`;
