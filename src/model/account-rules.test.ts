import { expect, test } from 'vitest';
import { extractCode } from './account-rules';

test.each([
  ['123 456', '123456'],
  ['Код: 123-456.', '123456'],
  ['1234567', '123456'],
  ['12', '12'],
])('the code in "%s" is %s', (text, code) => {
  expect(extractCode(text)).toBe(code);
});
