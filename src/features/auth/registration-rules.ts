import { serverNow } from '@/core/clock';
import {
  type BirthdayRule,
  checkBirthday,
  checkName,
  checkPassword,
  checkRepeatedPassword,
} from '@/model/account-rules';
import { isPlausiblePhone } from '@/model/phone';

export const MAX_BIO_LENGTH = 512;
const BIRTHDAY_RULE: BirthdayRule = {
  minAgeYears: 14,
  missing: 'Укажите дату рождения',
  malformed: 'Введите дату, например 01.04.2000',
  notADate: 'Введите дату, например 01.04.2000',
  tooYoung: 'Регистрация доступна с 14 лет — младше аккаунт создаёт родитель',
};

export interface RegistrationValues {
  phone: string;
  username: string;
  firstName: string;
  lastName: string;
  birthday: string;
  bio: string;
  password: string;
  passwordConfirmation: string;
}

export const EMPTY_REGISTRATION: RegistrationValues = {
  phone: '',
  username: '',
  firstName: '',
  lastName: '',
  birthday: '',
  bio: '',
  password: '',
  passwordConfirmation: '',
};

type Rule = (values: RegistrationValues, today: Date) => string | null;

/** Each rule returns the first error text, or null. */
const RULES: Record<keyof RegistrationValues, Rule> = {
  phone: ({ phone }) => (isPlausiblePhone(phone) ? null : 'Введите номер телефона полностью'),
  username: ({ username }) => checkUsername(username),
  firstName: ({ firstName }) => checkName(firstName.trim(), /* isRequired */ true),
  lastName: ({ lastName }) => checkName(lastName.trim()),
  birthday: ({ birthday }, today) => checkBirthday(birthday, BIRTHDAY_RULE, today),
  bio: ({ bio }) => (bio.length > MAX_BIO_LENGTH ? 'Максимум 512 символов' : null),
  password: ({ password }) => checkPassword(password),
  passwordConfirmation: ({ password, passwordConfirmation }) =>
    checkRepeatedPassword(passwordConfirmation, password),
};

export type RegistrationErrors = Partial<Record<keyof RegistrationValues, string>>;

export function checkRegistration(
  values: RegistrationValues,
  today = new Date(serverNow()),
): RegistrationErrors {
  const errors: RegistrationErrors = {};
  for (const name of Object.keys(RULES) as (keyof RegistrationValues)[]) {
    const error = RULES[name](values, today);
    if (error) errors[name] = error;
  }
  return errors;
}

export function checkUsername(username: string): string | null {
  if (username.length < 6) return 'Минимум 6 символов';
  if (username.length > 32) return 'Максимум 32 символа';
  return /^[A-Za-z0-9_-]+$/.test(username) ? null : 'Только латиница, цифры, _ и -';
}
