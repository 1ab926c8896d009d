import type { PhoneCallInstruction } from '@/api/auth-service';
import { EMPTY_REGISTRATION, type RegistrationValues } from './registration-rules';
import { useBegun } from './use-begun';

/** Progress of an unfinished registration. */
export interface BegunRegistration {
  /** Address confirmed with a code. */
  email: string | null;
  /** Number the user has to call now. */
  call: PhoneCallInstruction | null;
  /** Digits of the number confirmed by a call. */
  phoneDigits: string | null;
  values: RegistrationValues;
}

const NOTHING: BegunRegistration = { email: null, call: null, phoneDigits: null, values: EMPTY_REGISTRATION };

/** The user types the passwords again. */
const withoutPasswords = (begun: BegunRegistration): BegunRegistration => ({
  ...begun,
  values: { ...begun.values, password: '', passwordConfirmation: '' },
});

/** Leaving the screen discards the progress: there is no other way to change the address. */
export function useBegunRegistration() {
  const [begun, setBegun] = useBegun('registration', NOTHING, withoutPasswords);
  const change = (part: Partial<BegunRegistration>) => setBegun((before) => ({ ...before, ...part }));
  return [begun, change] as const;
}
