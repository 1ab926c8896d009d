import { expect, test } from 'vitest';
import { recordServerTime } from '@/core/clock';
import { checkRegistration, EMPTY_REGISTRATION, type RegistrationValues } from './registration-rules';

const VALID_VALUES: RegistrationValues = {
  ...EMPTY_REGISTRATION,
  phone: '+7 900 123-45-67',
  username: 'anna_k',
  firstName: 'Анна',
  birthday: '01.04.2000',
  password: '12345678',
  passwordConfirmation: '12345678',
};
const TODAY = new Date('2028-02-29T12:00:00Z');

test.each<[Partial<RegistrationValues>, object]>([
  [{}, {}],
  [{ username: 'anna k' }, { username: 'Только латиница, цифры, _ и -' }],
  [{ firstName: '  ' }, { firstName: 'Введите имя' }],
  [{ birthday: '01.03.2014' }, {}],
  [{ birthday: '02.03.2014' }, { birthday: expect.stringContaining('с 14 лет') }],
  [{ birthday: '31.02.2000' }, { birthday: 'Введите дату, например 01.04.2000' }],
  [{ passwordConfirmation: '' }, { passwordConfirmation: 'Повторите пароль' }],
  [{ passwordConfirmation: 'x' }, { passwordConfirmation: 'Пароли не совпадают' }],
])('registration with %j reports the expected errors', (change, errors) => {
  expect(checkRegistration({ ...VALID_VALUES, ...change }, TODAY)).toEqual(errors);
});

test('the minimum age is checked against server time, not a device clock that is years behind', () => {
  recordServerTime(Date.parse('2040-01-01T12:00:00Z'));
  expect(checkRegistration({ ...VALID_VALUES, birthday: '01.04.2025' })).toEqual({});
});
