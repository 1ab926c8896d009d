import { isValidPersonName, ruDateToIso } from './profile-rules';

export const MAX_NAME_LENGTH = 64;
const MIN_PASSWORD_LENGTH = 8;

/** Length of codes sent by email. */
export const CODE_LENGTH = 6;

/** Extracts the code from typed or pasted text, which may contain spaces and words. */
export const extractCode = (text: string): string => text.replace(/\D/g, '').slice(0, CODE_LENGTH);

/** Like all checks here, returns the error text for the first problem, or null. */
export const checkPassword = (password: string): string | null =>
  password.length < MIN_PASSWORD_LENGTH ? 'Минимум 8 символов' : null;

export function checkRepeatedPassword(repeated: string, password: string, missingText = 'Повторите пароль') {
  if (!repeated) return missingText;
  return repeated === password ? null : 'Пароли не совпадают';
}

export function checkName(name: string, isRequired = false): string | null {
  if (name.length > MAX_NAME_LENGTH) return 'Максимум 64 символа';
  if (isRequired && !name) return 'Введите имя';
  return isValidPersonName(name) ? null : 'Только буквы, цифры и точки';
}

/** What a form requires of a birthday, and its error texts. */
export interface BirthdayRule {
  minAgeYears: number;
  /** Null if the birthday is optional. */
  missing: string | null;
  malformed: string;
  notADate: string;
  tooYoung: string;
}

export function checkBirthday(text: string, rule: BirthdayRule, today: Date): string | null {
  const birthday = text.trim();
  if (!birthday) return rule.missing;
  if (!/^\d{2}\.\d{2}\.\d{4}$/.test(birthday)) return rule.malformed;
  const iso = ruDateToIso(birthday);
  if (!iso) return rule.notADate;
  const latestYear = today.getUTCFullYear() - rule.minAgeYears;
  const latestBirthday = Date.UTC(latestYear, today.getUTCMonth(), today.getUTCDate());
  return Date.parse(iso) > latestBirthday ? rule.tooYoung : null;
}
