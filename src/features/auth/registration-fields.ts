import type { ComponentProps } from 'react';
import { formatPhoneInput } from '@/model/phone';
import { formatBirthdayInput, stripInvalidPersonNameChars } from '@/model/profile-rules';
import type { AuthTextField } from './form-controls';
import { MAX_BIO_LENGTH, type RegistrationValues } from './registration-rules';

type FieldSettings = ComponentProps<typeof AuthTextField> & {
  /** Formats the typed text. */
  format?(text: string, previous: string): string;
};

/** Input settings of each registration field. */
export const REGISTRATION_FIELDS: Record<keyof RegistrationValues, FieldSettings> = {
  phone: {
    icon: 'phone',
    placeholder: 'Телефон',
    keyboardType: 'phone-pad',
    autoComplete: 'tel',
    format: formatPhoneInput,
  },
  username: {
    icon: 'at-sign',
    placeholder: 'Никнейм (уникальный)',
    autoCapitalize: 'none',
    autoCorrect: false,
    autoComplete: 'username-new',
  },
  firstName: {
    icon: 'user',
    placeholder: 'Имя',
    autoCapitalize: 'words',
    autoComplete: 'given-name',
    format: stripInvalidPersonNameChars,
  },
  lastName: {
    icon: 'user',
    placeholder: 'Фамилия (необязательно)',
    autoCapitalize: 'words',
    autoComplete: 'family-name',
    format: stripInvalidPersonNameChars,
  },
  birthday: {
    icon: 'calendar',
    placeholder: 'Дата рождения, например 01.04.2000',
    keyboardType: 'number-pad',
    format: formatBirthdayInput,
  },
  bio: {
    icon: 'file-text',
    placeholder: 'О себе (необязательно)',
    multiline: true,
    numberOfLines: 3,
    maxLength: MAX_BIO_LENGTH,
  },
  password: {
    icon: 'lock',
    placeholder: 'Пароль',
    secureToggle: true,
    autoCapitalize: 'none',
    autoComplete: 'new-password',
  },
  passwordConfirmation: {
    icon: 'lock',
    placeholder: 'Повторите пароль',
    secureToggle: true,
    autoCapitalize: 'none',
    autoComplete: 'new-password',
  },
};
