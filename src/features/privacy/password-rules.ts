export interface PasswordForm {
  currentPassword: string;
  newPassword: string;
  confirmNewPassword: string;
}

export type PasswordFormErrors = Partial<Record<keyof PasswordForm, string>>;

export const PASSWORD_MIN = 8;

/** The first broken rule of each field. */
export function checkPasswordForm(form: PasswordForm): PasswordFormErrors {
  const errors: PasswordFormErrors = {};
  if (!form.currentPassword) errors.currentPassword = 'Введите текущий пароль';
  if (form.newPassword.length < PASSWORD_MIN) errors.newPassword = 'Минимум 8 символов';
  if (!form.confirmNewPassword) errors.confirmNewPassword = 'Повторите новый пароль';
  else if (form.confirmNewPassword !== form.newPassword) errors.confirmNewPassword = 'Пароли не совпадают';
  return errors;
}
