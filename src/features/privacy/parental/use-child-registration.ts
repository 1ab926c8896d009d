import { useState } from 'react';
import { getParentalErrorMessage, registerChild } from '@/api/parental-api';
import { REGISTRATION_FIELDS } from '@/features/auth/registration-fields';
import { checkUsername, type RegistrationValues } from '@/features/auth/registration-rules';
import { isPlausiblePhone, phoneDigits } from '@/model/phone';
import { ruDateToIso } from '@/model/profile-rules';
import type { ParentalChild } from '@/model/types/parental';
import type { OneRequest } from '@/ui/use-request';

export type ChildField = 'phone' | 'username' | 'firstName' | 'lastName' | 'birthday';

const EMPTY: Pick<RegistrationValues, ChildField> = {
  phone: '',
  username: '',
  firstName: '',
  lastName: '',
  birthday: '',
};

/** A new account for the child whose address was proved. */
export function useChildRegistration(
  request: OneRequest,
  email: string | null,
  onRegistered: (child: ParentalChild) => void,
) {
  const [values, setValues] = useState(EMPTY);
  const [calledFrom, setCalledFrom] = useState<string | null>(null);
  const phone = values.phone.trim();
  const isPhonePlausible = isPlausiblePhone(phone);
  const isPhoneVerified = calledFrom !== null && calledFrom === phoneDigits(phone);
  const username = values.username.trim();
  const birthday = ruDateToIso(values.birthday);
  const canRegister =
    isPhoneVerified &&
    isPhonePlausible &&
    !checkUsername(username) &&
    values.firstName.trim() !== '' &&
    birthday !== null &&
    !request.isBusy;

  const errors: Partial<Record<ChildField, string>> = {};
  if (username && checkUsername(username)) errors.username = '6–32 символа: латиница, цифры, _ и -';
  if (values.birthday && !birthday) errors.birthday = 'Введите дату, например 01.04.2000';

  const register = () =>
    request.run(
      async () => {
        if (!email || !birthday) return;
        const displayName = [values.firstName.trim(), values.lastName.trim()].filter(Boolean).join(' ');
        onRegistered(await registerChild({ email, username, displayName, phone, birthday }));
      },
      (reason) => getParentalErrorMessage(reason, 'Не удалось зарегистрировать — проверьте данные'),
    );

  return {
    ...{ values, errors, isPhonePlausible, isPhoneVerified, canRegister, register },
    change: (name: ChildField, text: string) =>
      setValues({ ...values, [name]: REGISTRATION_FIELDS[name].clean?.(text, values[name]) ?? text }),
    confirmPhone: () => setCalledFrom(phoneDigits(values.phone)),
  };
}

export type ChildRegistrationForm = ReturnType<typeof useChildRegistration>;
