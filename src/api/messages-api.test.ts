import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, TimeoutError } from '@/session/api-client';
import { settings } from '@/settings';
import {
  getMessageErrorMessage,
  getMessages,
  getScreenBudget,
  type MessagesQuery,
  removeMessageReaction,
} from './messages-api';

const requests: string[] = [];
beforeEach(() => {
  requests.length = 0;
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    requests.push(`${method} ${url.slice(settings.apiBaseUrl.length)}`);
    return new Response('{"messages":[]}');
  });
});
afterEach(() => void vi.unstubAllGlobals());

test.each<[MessagesQuery, string]>([
  [{}, ''],
  [{ beforeSequence: '7', limit: 40 }, '?beforeSequence=7&limit=40'],
  [{ aroundMessageId: 'm', beforeSequence: '7', screenSized: true }, '?aroundMessageId=m'],
  [{ limit: 40, screenSized: true }, '?limit=40&budgetLines=127&lineChars=39'],
])('getMessages turns %o into query parameters', async (query, text) => {
  await getMessages('c', query);
  expect(requests).toEqual([`GET /conversations/c/messages${text}`]);
});

test('an untrusted id stays a single path segment', async () => {
  await removeMessageReaction('../users', 'm?x#y');
  expect(requests).toEqual(['DELETE /conversations/..%2Fusers/messages/m%3Fx%23y/reactions']);
  await expect(removeMessageReaction('..', 'm')).rejects.toThrow();
});

test('wide windows do not request longer lines than they display', () => {
  expect(getScreenBudget({ width: 1920, height: 1080 }).lineChars).toBe(70);
});

const keyMissing = Object.assign(new Error('Ключа ещё нет'), { name: 'E2eKeyUnavailableError' });

test.each([
  ['send', keyMissing, 'Ключа ещё нет'],
  ['send', new TimeoutError(20_000), 'Проблема с сетью. Проверьте подключение и попробуйте снова'],
  ['send', new ApiError(403, { message: 'YOU_BLOCKED_USER' }), 'Вы заблокировали этого пользователя'],
  [
    'send',
    new ApiError(403, { errorCode: 'RECIPIENT_NOT_READY', reason: 'NO_PREKEYS' }),
    'Временно недоступен(на) для новой переписки',
  ],
  [
    'send',
    new ApiError(403, { errorCode: 'RECIPIENT_NOT_READY', reason: 'NEW_REASON' }),
    'Собеседник пока недоступен для сообщений',
  ],
  ['send', new ApiError(403, { message: 'TOPIC_CLOSED' }), 'Тема закрыта'],
  ['send', new ApiError(403, { message: 'BOT_ACCESS_CLOSED' }), 'Доступ к боту закрыт'],
  [
    'send',
    new ApiError(403, { errorCode: 'FORBIDDEN', message: 'YOU_BLOCKED_USER' }),
    'Вы заблокировали этого пользователя',
  ],
  ['send', new ApiError(403, { message: 'other' }), 'Что-то пошло не так, попробуйте ещё раз'],
  ['send', new ApiError(409), 'Что-то пошло не так, попробуйте ещё раз'],
  ['edit', new ApiError(403), 'Редактировать можно только свои сообщения'],
  [
    'edit',
    new ApiError(403, { message: 'PRIVACY_MESSAGES_RESTRICTED' }),
    'Пользователь ограничил круг лиц, которые могут ему писать',
  ],
  ['delete', new ApiError(404), 'Сообщение не найдено или уже удалено'],
] as const)('if "%s" fails with %s, the user sees "%s"', (action, error, text) => {
  expect(getMessageErrorMessage(error, action)).toBe(text);
});
