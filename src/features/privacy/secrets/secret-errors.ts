import { ApiError } from '@/session/api-client';

function getErrorBody(reason: unknown): Record<string, unknown> {
  const body = reason instanceof ApiError ? (reason.body as Record<string, unknown> | null) : null;
  return body ?? {};
}

/** Returns why no code was sent. `unsupported` is the text for a server without this kind of secret. */
export function codeRequestError(
  reason: unknown,
  unsupported = 'Сервер ещё не поддерживает это — попробуйте позже',
): string {
  const { errorCode, retryAfterSeconds } = getErrorBody(reason);
  if (errorCode === 'EMAIL_CODE_COOLDOWN') {
    const wait = typeof retryAfterSeconds === 'number' ? retryAfterSeconds : 60;
    return `Код уже отправлен — новый можно запросить через ${wait} с`;
  }
  if (errorCode === 'EMAIL_REQUIRED') return 'К аккаунту не привязана почта — подтвердить нечем';
  if (reason instanceof ApiError && reason.status === 404) return unsupported;
  return 'Не удалось отправить код — проверьте соединение';
}

const CONFIRM_ERRORS = new Map<unknown, string>([
  ['CODE_EXPIRED', 'Срок действия кода истёк — запросите новый'],
  ['CODE_ATTEMPTS_EXCEEDED', 'Слишком много попыток — запросите новый код'],
  ['SPACE_VISIBILITY_REQUEST_NOT_FOUND', 'Запрос устарел — отправьте код ещё раз'],
]);

/** Returns whether the code can no longer be confirmed, so that a new one has to be requested. */
export const isCodeInvalidated = (reason: unknown): boolean =>
  CONFIRM_ERRORS.has(getErrorBody(reason).errorCode);

export function codeConfirmError(reason: unknown): string {
  const { errorCode, attemptsLeft } = getErrorBody(reason);
  if (errorCode === 'CODE_INVALID') {
    return attemptsLeft ? `Неверный код. Осталось попыток: ${attemptsLeft}` : 'Неверный код';
  }
  return CONFIRM_ERRORS.get(errorCode) ?? 'Не удалось сохранить — попробуйте ещё раз';
}
