import { expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { autoDeleteBadgeLabel, formatAutoDeleteLabel } from './auto-delete-labels';
import { getSystemNoticeText } from './notices';

test.each([
  [86_400, '1 день', '1д'],
  [604_800, '7 дней', '1н'],
  [2_592_000, '1 месяц', '1м'],
  [5_184_000, '2 месяца', '2м'],
  [75_600, '21 час', '21ч'],
  [30, '1 минута', '1мин'],
  [660, '11 минут', '11мин'],
])('an auto-delete timer of %d s has a label and a badge', (seconds, label, badge) => {
  expect(formatAutoDeleteLabel(seconds)).toBe(label);
  expect(autoDeleteBadgeLabel(seconds)).toBe(badge);
});

test('system notices address their reader, and unknown types have a general text', () => {
  expect(getSystemNoticeText({ type: 'ROLE_CHANGED', message: 'Анна теперь администратор' })).toBe(
    'Анна теперь администратор',
  );
  expect(getSystemNoticeText({ type: 'ROLE_CHANGED' })).toBe('Роль участника изменена');
  expect(getSystemNoticeText({ type: 'constructor' })).toBe('Новое системное уведомление');
  setActiveAccountScope('me');
  const change = { type: 'AUTO_DELETE_CHANGED', message: 'Анна выключила таймер', actorUserId: 'me' };
  expect(getSystemNoticeText(change)).toBe('Вы отключили автоудаление сообщений');
  expect(getSystemNoticeText({ ...change, actorUserId: 'anna' })).toBe('Анна выключила таймер');
  expect(getSystemNoticeText({ type: 'AUTO_DELETE_CHANGED', autoDeleteSeconds: 86_400 })).toBe(
    'Включено автоудаление сообщений через 1 день',
  );
});
