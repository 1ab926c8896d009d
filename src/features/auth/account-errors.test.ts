import { expect, test } from 'vitest';
import { ApiError } from '@/session/api-client';
import {
  type AuthErrorContext,
  getAuthErrorMessage,
  getEmailCooldownSeconds,
  getPhoneErrorInfo,
  getRevokeLockedMessage,
} from './account-errors';

const DAY_SECONDS = 86_400;

test.each<[AuthErrorContext, number, object | null, string]>([
  ['login', 401, { errorCode: 'ACCOUNT_BANNED' }, 'Неверный логин или пароль'],
  ['login', 403, { errorCode: 'ACCOUNT_BANNED' }, 'Аккаунт заблокирован за нарушение правил'],
  ['login', 403, null, 'Что-то пошло не так, попробуйте ещё раз'],
  ['activateInvite', 409, { message: ['x', 'NICKNAME_TAKEN'] }, 'Этот никнейм уже занят — выберите другой'],
  ['activateInvite', 400, { message: 'expired username' }, 'Никнейм: 6–32 символа, латиница, цифры, _ -'],
  ['verifyEmail', 400, { message: 7 }, 'Неверный код — проверьте цифры из письма'],
])('a %s request refused with %i %j shows the matching error text', (context, status, body, text) => {
  expect(getAuthErrorMessage(new ApiError(status, body), context)).toBe(text);
});

test('an error without a server response counts as a network failure, unless storage is full', () => {
  expect(getAuthErrorMessage(new Error('fetch failed'), 'login')).toContain('Проблема с сетью');
  const quotaError = new DOMException('', 'QuotaExceededError');
  expect(getAuthErrorMessage(quotaError, 'login')).toBe('На устройстве закончилось место');
  expect(getRevokeLockedMessage(new Error('fetch failed'))).toBeNull();
});

test.each([
  [{ errorCode: 'PHONE_CALL_COOLDOWN' }, { retryAfterSeconds: 120 }],
  [{ errorCode: 'IP_BLOCKED', retryAfterSeconds: 0 }, { blocked: true }],
  [
    { errorCode: 'PHONE_CHANGE_COOLDOWN', retryAfterSeconds: 2 * DAY_SECONDS + 1 },
    { blocked: true, message: expect.stringMatching(/ 3 дня$/) },
  ],
  [
    { errorCode: 'PHONE_CHANGE_COOLDOWN', retryAfterSeconds: 11 * DAY_SECONDS },
    { message: expect.stringMatching(/ 11 дней$/) },
  ],
])('a phone call request refused with %j reports the wait or the block', (body, expected) => {
  expect(getPhoneErrorInfo(new ApiError(429, body), 'call')).toMatchObject(expected);
});

test.each([
  [23 * 3600, 'Осталось 23 ч.'],
  [23 * 3600 + 1, 'Осталось 1 день.'],
  [3 * DAY_SECONDS, 'Осталось 3 дня.'],
])('a new-device lock of %i s is rounded up to whole hours or days', (retryAfterSeconds, remaining) => {
  const error = new ApiError(403, { errorCode: 'NEW_DEVICE_REVOKE_LOCKED', retryAfterSeconds });
  expect(getRevokeLockedMessage(error)).toContain(remaining);
});

test('only the email code cooldown is reported as a wait', () => {
  expect(getEmailCooldownSeconds(new ApiError(429, { errorCode: 'EMAIL_CODE_COOLDOWN' }))).toBe(60);
  expect(getEmailCooldownSeconds(new ApiError(429, { errorCode: 'OTHER', retryAfterSeconds: 5 }))).toBeNull();
});
