import { ApiError } from '@/session/api-client';
import { NONE_LEFT_TEXT } from './visibility-changes';

const DEFAULT_COOLDOWN_SECONDS = 60;

const getErrorBody = (error: unknown): Record<string, unknown> =>
  (error instanceof ApiError && (error.body as Record<string, unknown> | null)) || {};

const asPositiveNumber = (value: unknown) => (typeof value === 'number' && value > 0 ? value : null);

/** Returns how long to wait if a code was sent too recently, or null for any other error. */
export function getCooldownSeconds(error: unknown): number | null {
  const { errorCode, retryAfterSeconds } = getErrorBody(error);
  if (errorCode !== 'EMAIL_CODE_COOLDOWN') return null;
  return asPositiveNumber(retryAfterSeconds) ?? DEFAULT_COOLDOWN_SECONDS;
}

const REQUEST_TEXTS: Record<string, string> = {
  SPACE_VISIBILITY_NONE_LEFT: NONE_LEFT_TEXT,
  SPACE_VISIBILITY_NO_CHANGES: 'Изменений нет — всё уже так и настроено.',
  EMAIL_REQUIRED: 'К аккаунту не привязана почта — подтвердить изменения нечем.',
};

export const getRequestErrorText = (error: unknown): string =>
  REQUEST_TEXTS[String(getErrorBody(error).errorCode)] ??
  'Не удалось отправить код. Проверьте соединение и попробуйте ещё раз.';

const APPLY_TEXTS: Record<string, string> = {
  CODE_EXPIRED: 'Срок действия кода истёк — запросите новый.',
  CODE_ATTEMPTS_EXCEEDED: 'Слишком много попыток — запросите новый код.',
  SPACE_VISIBILITY_NONE_LEFT: NONE_LEFT_TEXT,
  SPACE_VISIBILITY_REQUEST_NOT_FOUND: 'Запрос устарел — отправьте код ещё раз.',
};

export function getApplyErrorText(error: unknown): string {
  const { errorCode, attemptsLeft } = getErrorBody(error);
  if (errorCode === 'CODE_INVALID') {
    const attempts = asPositiveNumber(attemptsLeft);
    return attempts ? `Неверный код. Осталось попыток: ${attempts}` : 'Неверный код. Запросите новый.';
  }
  return APPLY_TEXTS[String(errorCode)] ?? 'Не удалось применить настройки. Попробуйте ещё раз.';
}
