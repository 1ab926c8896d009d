import type { PhoneCallInstruction } from '@/api/auth-service';
import { EMPTY_REGISTRATION, type RegistrationValues } from './registration-rules';
import { useBegun } from './use-begun';

/** How far a newcomer has come. */
export interface BegunRegistration {
  /** Confirmed by a mailed code. */
  email: string | null;
  /** The number that he is to call now. */
  call: PhoneCallInstruction | null;
  /** Of the number that his call has confirmed. */
  phoneDigits: string | null;
  values: RegistrationValues;
}

const NOTHING: BegunRegistration = { email: null, call: null, phoneDigits: null, values: EMPTY_REGISTRATION };

/** They are typed again. */
const withoutPasswords = (begun: BegunRegistration): BegunRegistration => ({
  ...begun,
  values: { ...begun.values, password: '', passwordConfirmation: '' },
});

/** Whoever leaves the screen begins anew: there is no other way to another address. */
export function useBegunRegistration() {
  const [begun, setBegun] = useBegun('registration', NOTHING, withoutPasswords);
  const change = (part: Partial<BegunRegistration>) => setBegun((before) => ({ ...before, ...part }));
  return [begun, change] as const;
}
