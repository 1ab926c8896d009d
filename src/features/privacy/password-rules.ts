import { checkPassword, checkRepeatedPassword } from '@/model/account-rules';

export interface PasswordForm {
  currentPassword: string;
  newPassword: string;
  confirmNewPassword: string;
}

export type PasswordFormErrors = Partial<Record<keyof PasswordForm, string>>;

/** Returns the first error of each field. */
export function checkPasswordForm(form: PasswordForm): PasswordFormErrors {
  const errors: PasswordFormErrors = {};
  if (!form.currentPassword) errors.currentPassword = 'Введите текущий пароль';
  const newPassword = checkPassword(form.newPassword);
  const repeated = checkRepeatedPassword(form.confirmNewPassword, form.newPassword, 'Повторите новый пароль');
  if (newPassword) errors.newPassword = newPassword;
  if (repeated) errors.confirmNewPassword = repeated;
  return errors;
}
