import type { PhoneCallInstruction } from '@/api/auth-service';
import { getParentalErrorMessage, registerChild } from '@/api/parental-api';
import { getExpiredVerifications } from '@/features/auth/account-errors';
import { REGISTRATION_FIELDS } from '@/features/auth/registration-fields';
import { checkUsername, type RegistrationValues } from '@/features/auth/registration-rules';
import { usePersistedState } from '@/features/auth/use-persisted-state';
import { isPlausiblePhone, phoneDigits } from '@/model/phone';
import { ruDateToIso } from '@/model/profile-rules';
import type { ParentalChild } from '@/model/types/parental';
import { isTransientNetworkError, NO_CONNECTION } from '@/session/request-errors';
import type { RequestRunner } from '@/ui/use-request';
import { recoverOwnChild } from './recover-own-child';

export type ChildField = 'phone' | 'username' | 'firstName' | 'lastName' | 'birthday';

const EMPTY: Pick<RegistrationValues, ChildField> = {
  phone: '',
  username: '',
  firstName: '',
  lastName: '',
  birthday: '',
};

/** Registers an account for a child whose address has been confirmed. */
export function useChildRegistration(
  request: RequestRunner,
  email: string | null,
  onRegistered: (child: ParentalChild) => void,
  onEmailExpired: () => void,
) {
  const [values, setValues] = usePersistedState('child', EMPTY);
  const [call, setCall] = usePersistedState<PhoneCallInstruction | null>('child-call', null);
  const [verifiedPhone, setVerifiedPhone] = usePersistedState<string | null>('child-phone', null);
  const phone = values.phone.trim();
  const isPhonePlausible = isPlausiblePhone(phone);
  const isPhoneVerified = verifiedPhone !== null && verifiedPhone === phoneDigits(phone);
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
        const registration = registerChild({ email, username, displayName, phone, birthday });
        onRegistered(await recoverOwnChild(registration, email, username));
      },
      (reason) => {
        const expired = getExpiredVerifications(reason);
        if (expired.includes('phone')) setVerifiedPhone(null);
        if (expired.includes('email')) onEmailExpired();
        if (isTransientNetworkError(reason)) return NO_CONNECTION;
        return getParentalErrorMessage(reason, 'Не удалось зарегистрировать — проверьте данные');
      },
    );

  return {
    values,
    errors,
    isPhonePlausible,
    isPhoneVerified,
    call,
    setCall,
    canRegister,
    register,
    change: (name: ChildField, text: string) =>
      setValues((previous) => ({
        ...previous,
        [name]: REGISTRATION_FIELDS[name].format?.(text, previous[name]) ?? text,
      })),
    confirmPhone: () => setVerifiedPhone(phoneDigits(values.phone)),
  };
}

export type ChildRegistrationForm = ReturnType<typeof useChildRegistration>;
