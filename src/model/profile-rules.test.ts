import { expect, test } from 'vitest';
import {
  formatBirthdayInput,
  hasAlnumEdges,
  isEmailAddress,
  isValidPersonName,
  ruDateToIso,
  stripInvalidPersonNameChars,
} from './profile-rules';

test.each([
  ['J.R.', true],
  ['', true],
  ['Анна Мария', false],
  ["O'Neil", false],
  ['е\u0308лка', false],
  ['𝐀', true],
])('the name %j is valid: %s', (name, valid) => {
  expect(isValidPersonName(name)).toBe(valid);
});

test('characters not allowed in a name are removed while typing', () => {
  expect(stripInvalidPersonNameChars('Анна-Мария 😀')).toBe('АннаМария');
});

test.each([
  ['', false],
  ['   ', false],
  ['А.', false],
  [' а б ', true],
  ['7', true],
  ['😀 чат', false],
])('the title %j starts and ends with a letter or number: %s', (title, valid) => {
  expect(hasAlnumEdges(title)).toBe(valid);
});

test.each([
  ['1', '1'],
  ['123', '12.3'],
  ['12.', '12'],
  ['010420001', '01.04.2000'],
  ['01.04.2000', '01.04.2000'],
])('%j is formatted as %j', (typed, shown) => {
  expect(formatBirthdayInput(typed)).toBe(shown);
});

test.each([
  [' 01.04.2000 ', '2000-04-01'],
  ['29.02.2024', '2024-02-29'],
  ['29.02.1900', null],
  ['31.04.2000', null],
  ['00.01.2000', null],
  ['01.01.0050', null],
  ['1.4.2000', null],
])('%j is parsed as the date %s', (text, iso) => {
  expect(ruDateToIso(text)).toBe(iso);
});

test.each([
  ['anna@kestrup.example', true],
  ['анна@почта.рф', true],
  ['anna@xn--80a1acny.xn--p1ai', true],
  ['anna@localhost', false],
  ['anna', false],
  ['a b@c.de', false],
])('%j is an email address: %s', (text, valid) => {
  expect(isEmailAddress(text)).toBe(valid);
});
