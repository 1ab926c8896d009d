import { expect, test } from 'vitest';
import {
  callOutcomeFromEndReason,
  describeCallNotice,
  formatCallDuration,
  formatCallNoticeText,
} from './calls';

test.each([
  ['COMPLETED', 'Звонок', 'Видеозвонок', 'Звонок'],
  ['MISSED', 'Отменённый звонок', 'Отменённый видеозвонок', 'Пропущенный звонок'],
  ['DECLINED', 'Отменённый звонок', 'Отменённый видеозвонок', 'Отклонённый звонок'],
  ['BUSY', 'Абонент занят', 'Абонент занят', 'Пропущенный звонок'],
  ['UNREACHABLE', 'Абонент недоступен', 'Абонент недоступен', 'Пропущенный звонок'],
  ['constructor', 'Не удалось соединить', 'Не удалось соединить', 'Не удалось соединить'],
  [null, 'Не удалось соединить', 'Не удалось соединить', 'Не удалось соединить'],
])(
  '%s calls are labelled "%s" or "%s" for the caller, and "%s" for the callee',
  (outcome, callerText, callerVideoText, calleeText) => {
    expect([
      formatCallNoticeText(outcome, true),
      formatCallNoticeText(outcome, true, 'VIDEO'),
      formatCallNoticeText(outcome, false),
    ]).toEqual([callerText, callerVideoText, calleeText]);
  },
);

test.each([
  [59, '59 сек'],
  [60, '1:00'],
  [3661, '61:01'],
])('%d seconds are formatted as %s', (seconds, text) => {
  expect(formatCallDuration(seconds)).toBe(text);
});

test('a call notice is worded for its reader, even if the server provides few details', () => {
  const payload = { type: 'CALL', callerUserId: 'anna', callOutcome: 'CANCELLED', callMedia: 'VIDEO' };
  expect(describeCallNotice(payload, 'anna')).toMatchObject({
    isOutgoing: true,
    text: 'Отменённый видеозвонок',
  });
  expect(describeCallNotice(payload, 'boris').text).toBe('Пропущенный видеозвонок');
  expect(describeCallNotice({ type: 'CALL' }, null)).toMatchObject({
    isOutgoing: false,
    outcome: 'FAILED',
    media: 'AUDIO',
  });
  const interrupted = { ...payload, callOutcome: 'FAILED', callDurationSeconds: 80 };
  expect(describeCallNotice(interrupted, 'anna')).toMatchObject({
    outcome: 'COMPLETED',
    text: 'Видеозвонок',
  });
  expect([callOutcomeFromEndReason('HANGUP'), callOutcomeFromEndReason('')]).toEqual(['COMPLETED', null]);
});
