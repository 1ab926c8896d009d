import { isEmailAddress } from '@/model/profile-rules';

export interface LoginForm {
  /** An email address or a phone number. */
  email: string;
  password: string;
}

const PHONE = /^\+?[0-9\s().-]{7,24}$/;

/** Returns the first error of each field. */
export function checkLoginForm({ email, password }: LoginForm): Partial<Record<keyof LoginForm, string>> {
  const errors: Partial<Record<keyof LoginForm, string>> = {};
  const emailOrPhone = email.trim();
  if (!emailOrPhone) errors.email = 'Введите email или телефон';
  else if (!isEmailAddress(emailOrPhone) && !PHONE.test(emailOrPhone))
    errors.email = 'Введите email или номер телефона';
  if (password.length < 4) errors.password = 'Минимум 4 символа';
  return errors;
}
