import { expect, test } from 'vitest';
import { findPhoneCaret, formatPhoneInput, isPlausiblePhone, normalizePhoneForMatch } from './phone';

test.each([
  ['8', '+7'],
  ['7', '+7'],
  ['9', '+7 (9'],
  ['912', '+7 (912)'],
  ['89123', '+7 (912) 3'],
  ['912345678', '+7 (912) 345-67-8'],
  ['891234567890123', '+7 (912) 345-67-89'],
  ['+380501234567', '+380501234567'],
  ['+1234567891234567891', '+123456789123456'],
  ['+8201012345', '+8201012345'],
])('the number %j is displayed as %j', (text, shown) => expect(formatPhoneInput(text)).toBe(shown));

test.each([
  ['+7 (912)', '+7 (912', '+7 (91'],
  ['+7 (912) 345', '+7 (912) 34', '+7 (912) 34'],
  ['+7 (9', '+7 (', ''],
  ['+7 (900) 000-00-00', '89123456789', '+7 (912) 345-67-89'],
])('a number that the user changes from %j to %j is displayed as %j', (previous, text, shown) => {
  expect(formatPhoneInput(text, previous)).toBe(shown);
});

test.each(['+380501234567', '+8613912345678', '+7 (912) 345-67-89'])(
  '%s can be typed key by key',
  (number) => {
    const keys = number.startsWith('+7') ? number.replace(/[^+\d]/g, '') : number;
    expect([...keys].reduce((shown, key) => formatPhoneInput(shown + key, shown), '')).toBe(number);
  },
);

test.each([
  [0, '+7 (999)|'],
  [1, '+7 (99|9)'],
  [3, '+7| (999)'],
  [9, '|+7 (999)'],
])('with %d digits after it, the caret is placed in %s', (digitsAfter, expected) => {
  expect(findPhoneCaret('+7 (999)', digitsAfter)).toBe(expected.indexOf('|'));
});

test('phone numbers are compared by their digits', () => {
  expect(normalizePhoneForMatch('8 (912) 345-67-89')).toBe('79123456789');
  expect(normalizePhoneForMatch('+7 912 345 67 89')).toBe('79123456789');
  expect(normalizePhoneForMatch('+82 10 1234 567')).toBe('82101234567');
  expect(normalizePhoneForMatch('123456')).toBeNull();
  expect(isPlausiblePhone('+7 (912) 345-67-8')).toBe(true);
  expect(isPlausiblePhone('1234567890123456')).toBe(false);
});
