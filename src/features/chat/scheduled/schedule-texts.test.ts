import { expect, test } from 'vitest';
import {
  daysBetween,
  formatDayLabel,
  formatRepeat,
  formatRepeatLeft,
  formatScheduleAction,
  formatScheduleConfirmation,
  formatScheduleSeparator,
} from './schedule-texts';

const NOW = new Date(2026, 0, 2, 23, 50);

test.each([
  [new Date(2026, 0, 2, 23, 55), 'Сегодня', 'Отправка сегодня', 'сегодня в 23:55'],
  [new Date(2026, 0, 3, 0, 5), 'Завтра', 'Отправка завтра', 'завтра в 00:05'],
  [new Date(2026, 0, 5, 9, 0, 59), 'пн, 5 янва.', 'Отправка 5 января', '5 января в 09:00'],
  [new Date(2026, 4, 31, 9), 'вс, 31 мая.', 'Отправка 31 мая', '31 мая в 09:00'],
  [new Date(2026, 0, 1, 9), 'чт, 1 янва.', 'Отправка 1 января', '1 января в 09:00'],
])('%s is described relative to the current day', (moment, day, separator, action) => {
  expect(formatDayLabel(moment, NOW)).toBe(day);
  expect(formatScheduleSeparator(moment.toISOString(), NOW)).toBe(separator);
  expect(formatScheduleAction(moment, NOW)).toBe(`Отправить ${action}`);
  expect(formatScheduleConfirmation(moment, NOW)).toBe(`Сообщение будет отправлено ${action}`);
});

test('consecutive days are one day apart, even when the clocks change', () => {
  for (let day = 1; day <= 366; day += 1) {
    expect(daysBetween(new Date(2026, 0, day, 23, 30), new Date(2026, 0, day + 1, 0, 30))).toBe(1);
  }
});

test.each([
  [1, 'WEEK', 'Каждую неделю'],
  [1, 'DAY', 'Каждый день'],
  [2, 'WEEK', 'Каждые 2 недели'],
  [21, 'DAY', 'Каждые 21 день'],
  [12, 'MONTH', 'Каждые 12 месяцев'],
] as const)('every %d %s reads %s', (every, unit, text) => expect(formatRepeat(every, unit)).toBe(text));

test.each([
  [3, 'осталось 2 отправки'],
  [4, 'осталось 1 отправка'],
  [7, 'осталось 0 отправок'],
])('after %d of 5 postings: %s', (sent, text) => expect(formatRepeatLeft(sent, 5)).toBe(text));
