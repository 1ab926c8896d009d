import { serverNow } from '@/core/clock';
import { type BirthdayRule, checkBirthday, checkName } from '@/model/account-rules';
import { checkUsername, MAX_BIO_LENGTH } from './registration-rules';

const BIRTHDAY_RULE: BirthdayRule = {
  minAgeYears: 12,
  missing: null,
  malformed: 'Формат: ДД.ММ.ГГГГ',
  notADate: 'Некорректная дата',
  tooYoung: 'Согласно политике приложения, возраст должен быть не менее 12 лет',
};

/** Free-text fields of the account page, saved together. */
export interface AccountTexts {
  firstName: string;
  lastName: string;
  username: string;
  bio: string;
  birthday: string;
}

/** Fields sent in one request. */
export type AccountFieldGroup = 'name' | 'username' | 'bio' | 'birthday';

const GROUP_FIELDS: Record<AccountFieldGroup, (keyof AccountTexts)[]> = {
  name: ['firstName', 'lastName'],
  username: ['username'],
  bio: ['bio'],
  birthday: ['birthday'],
};

/** Returns the groups that differ from the saved texts, in the order in which they are sent. */
export function getChangedFieldGroups(texts: AccountTexts, saved: AccountTexts): AccountFieldGroup[] {
  return (Object.keys(GROUP_FIELDS) as AccountFieldGroup[]).filter((group) =>
    GROUP_FIELDS[group].some((field) => texts[field].trim() !== saved[field]),
  );
}

/** Returns the error of a field group, or null. Only names in a space need a first name. */
export function validateFieldGroup(
  group: AccountFieldGroup,
  texts: AccountTexts,
  needsFirstName: boolean,
  today = new Date(serverNow()),
): string | null {
  switch (group) {
    case 'name':
      return checkName(texts.firstName.trim(), needsFirstName) ?? checkName(texts.lastName.trim());
    case 'username':
      return checkUsername(texts.username.trim());
    case 'bio':
      return texts.bio.trim().length > MAX_BIO_LENGTH ? 'Максимум 512 символов' : null;
    case 'birthday':
      return checkBirthday(texts.birthday, BIRTHDAY_RULE, today);
  }
}

/** Takes the first word as the first name and the rest as the last name. */
export function splitName(name: string | null | undefined): Pick<AccountTexts, 'firstName' | 'lastName'> {
  const [firstName = '', ...rest] = (name ?? '').split(' ');
  return { firstName, lastName: rest.join(' ') };
}

/** Returns DD.MM.YYYY for a text that starts with an ISO date, otherwise an empty string. */
export function isoToRuDate(text: string | null | undefined): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})/.exec(text ?? '') ?? [];
  return year ? `${day}.${month}.${year}` : '';
}
