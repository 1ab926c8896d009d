import { expect, test } from 'vitest';
import { ApiError } from '@/session/api-client';
import { getParentalErrorMessage } from './parental-api';

test.each([
  [new ApiError(409, { errorCode: 'EMAIL_TAKEN' }), 'Этот email уже зарегистрирован'],
  [new ApiError(400, { message: 'Invalid Birthday' }), 'Проверьте дату рождения'],
  [
    new ApiError(400, { message: ['email must be a text', 'username is too short'] }),
    'Никнейм: 6–32 символа, латиница, цифры, _ -',
  ],
  [
    new ApiError(409, { errorCode: 'PHONE_TAKEN', message: 'username' }),
    'Этот номер телефона уже используется',
  ],
  [new ApiError(500, null), 'Не удалось'],
  [new ApiError(403, { errorCode: 'FORBIDDEN' }), 'Не удалось'],
  [new TypeError('expired'), 'Не удалось'],
])('%o shows %s', (error, text) => {
  expect(getParentalErrorMessage(error, 'Не удалось')).toBe(text);
});
