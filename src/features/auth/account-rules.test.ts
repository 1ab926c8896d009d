import { expect, test } from 'vitest';
import {
  type AccountTexts,
  getChangedFieldGroups,
  isoToRuDate,
  splitName,
  validateFieldGroup,
} from './account-rules';

const SAVED: AccountTexts = { firstName: 'Анна', lastName: 'К', username: 'anna_k', bio: '', birthday: '' };
const TODAY = new Date('2026-12-22T10:00:00Z');

test('only texts that differ after trimming are sent', () => {
  expect(
    getChangedFieldGroups({ ...SAVED, firstName: ' Анна ', bio: 'Привет', lastName: '' }, SAVED),
  ).toEqual(['name', 'bio']);
});

test.each([
  ['', null],
  ['1.2.2000', 'Формат: ДД.ММ.ГГГГ'],
  ['31.02.2000', 'Некорректная дата'],
  ['22.12.2014', null],
  ['23.12.2014', 'Согласно политике приложения, возраст должен быть не менее 12 лет'],
])('the birthday %j gives the error %s', (birthday, error) => {
  expect(validateFieldGroup('birthday', { ...SAVED, birthday }, /* needsFirstName */ false, TODAY)).toBe(
    error,
  );
});

test("the user's name in a space requires a first name, their global name does not", () => {
  const withoutFirstName = { ...SAVED, firstName: '' };
  expect(validateFieldGroup('name', withoutFirstName, /* needsFirstName */ true)).toBe('Введите имя');
  expect(validateFieldGroup('name', withoutFirstName, /* needsFirstName */ false)).toBeNull();
});

test('saved names and dates are converted to field texts', () => {
  expect(splitName('Анна Мария К')).toEqual({ firstName: 'Анна', lastName: 'Мария К' });
  expect(isoToRuDate('2000-04-01T00:00:00Z')).toBe('01.04.2000');
  expect(isoToRuDate('soon')).toBe('');
});
