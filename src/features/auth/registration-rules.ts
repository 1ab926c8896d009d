import { isPlausiblePhone } from '@/model/phone';
import { isValidPersonName, ruDateToIso } from './profile-rules';

export const NAME_MAX = 64;
export const BIO_MAX = 512;
const MIN_AGE_YEARS = 14;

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

/** Each rule gives the text of what is wrong first, or null. */
const RULES: Record<keyof RegistrationValues, Rule> = {
  phone: ({ phone }) => (isPlausiblePhone(phone) ? null : 'Введите номер телефона полностью'),
  username: ({ username }) => checkUsername(username),
  firstName: ({ firstName }) => (firstName.trim() ? checkName(firstName.trim()) : 'Введите имя'),
  lastName: ({ lastName }) => checkName(lastName.trim()),
  birthday: ({ birthday }, today) => checkBirthday(birthday, today),
  bio: ({ bio }) => (bio.length > BIO_MAX ? 'Максимум 512 символов' : null),
  password: ({ password }) => (password.length < 8 ? 'Минимум 8 символов' : null),
  passwordConfirmation: ({ password, passwordConfirmation }) => {
    if (!passwordConfirmation) return 'Повторите пароль';
    return passwordConfirmation === password ? null : 'Пароли не совпадают';
  },
};

export type RegistrationErrors = Partial<Record<keyof RegistrationValues, string>>;

export function checkRegistration(values: RegistrationValues, today = new Date()): RegistrationErrors {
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

function checkName(name: string): string | null {
  if (name.length > NAME_MAX) return 'Максимум 64 символа';
  return isValidPersonName(name) ? null : 'Только буквы, цифры и точки';
}

function checkBirthday(birthday: string, today: Date): string | null {
  if (!birthday.trim()) return 'Укажите дату рождения';
  const iso = ruDateToIso(birthday);
  if (!iso) return 'Введите дату, например 01.04.2000';
  const latest = Date.UTC(today.getUTCFullYear() - MIN_AGE_YEARS, today.getUTCMonth(), today.getUTCDate());
  return Date.parse(iso) > latest ? 'Регистрация доступна с 14 лет — младше аккаунт создаёт родитель' : null;
}
