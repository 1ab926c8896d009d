import { expect, test } from 'vitest';
import { ApiError, TimeoutError } from '@/session/api-client';
import { getConversationErrorMessage } from './conversation-errors';

test.each([
  [new TimeoutError(1), 'addMember', /^Проблема с сетью/],
  [new ApiError(403, { message: 'E2E_MEMBER_NOT_READY' }), 'addMember', /^Чат защищён/],
  [new ApiError(403, { message: ['E2E_MEMBER_NOT_READY'] }), 'addMember', /^Чат защищён/],
  [new ApiError(403, { message: 'BOT_ACCESS_CLOSED' }), 'addMember', /^Доступ к боту закрыт/],
  [new ApiError(403, { message: 'BOT_ACCESS_CLOSED' }), 'createGroup', /^Доступ к боту закрыт/],
  [new ApiError(403, { message: 'toString' }), 'addMember', /^Добавлять участников/],
  [new ApiError(409), 'addMember', /^Пользователь уже в группе/],
  [new ApiError(400, { message: ['title'] }), 'createGroup', /^Что-то пошло не так/],
] as const)('%s during %s shows %s', (error, operation, text) => {
  expect(getConversationErrorMessage(error, operation)).toMatch(text);
});
