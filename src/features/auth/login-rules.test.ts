import { expect, test } from 'vitest';
import { checkLoginForm } from './login-rules';

test.each([
  ['   ', 'Введите email или телефон'],
  [' +7 (900) 123-45-67 ', undefined],
  ['123456', 'Введите email или номер телефона'],
  ['1'.repeat(25), 'Введите email или номер телефона'],
  [`+${'1'.repeat(24)}`, undefined],
  ['anna@kestrup.example', undefined],
])('the login name %j gives the error %s', (email, error) => {
  expect(checkLoginForm({ email, password: '    ' }).email).toBe(error);
});
