import { expect, test } from 'vitest';
import { formatScheduleSummary, WEEKDAYS_WORK } from './notification-schedule';

test.each([
  [WEEKDAYS_WORK, 22 * 60, 7 * 60, 'Пн–Пт 22:00–07:00'],
  [0b101, 0, 65, 'Пн, Ср 00:00–01:05'],
])(
  'the days %i, from minute %i to %i, are summarised as "%s"',
  (dndDays, dndFromMinutes, dndToMinutes, text) => {
    expect(formatScheduleSummary({ dndDays, dndFromMinutes, dndToMinutes, dndTimezone: 'UTC' })).toBe(text);
  },
);
