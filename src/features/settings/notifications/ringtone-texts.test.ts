import { expect, test } from 'vitest';
import { getRingtoneImportError, getRingtoneName } from './ringtone-texts';

const custom = [
  { id: 'a', name: 'Утро', durationMs: 0 },
  { id: 'b', name: '', durationMs: 0 },
];

test.each([
  ['system', 'Как в системе'],
  ['custom:a', 'Утро'],
  ['custom:b', 'Фирменный'],
  ['custom:removed', 'Фирменный'],
  ['brand', 'Фирменный'],
])('the ringtone %s is called %s', (selected, name) => {
  expect(getRingtoneName({ selected, custom })).toBe(name);
});

test('a failed ringtone import shows the reason', () => {
  expect(
    [{ code: 'TOO_LONG' }, { code: 'OTHER' }, new Error('no'), null].map(getRingtoneImportError),
  ).toEqual(['Мелодия длиннее 15 минут', ...Array(3).fill('Не удалось прочитать файл')]);
});
