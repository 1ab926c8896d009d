import type { PhoneCallInstruction } from '@/api/auth-service';
import { EMPTY_REGISTRATION, type RegistrationValues } from './registration-rules';
import { usePersistedState } from './use-persisted-state';

/** Progress of an unfinished registration. */
export interface RegistrationProgress {
  /** Address confirmed with a code. */
  email: string | null;
  /** Number the user has to call now. */
  call: PhoneCallInstruction | null;
  /** Digits of the number confirmed by a call. */
  phoneDigits: string | null;
  values: RegistrationValues;
}

const INITIAL_PROGRESS: RegistrationProgress = {
  email: null,
  call: null,
  phoneDigits: null,
  values: EMPTY_REGISTRATION,
};

/** The user types the passwords again. */
const withoutPasswords = (progress: RegistrationProgress): RegistrationProgress => ({
  ...progress,
  values: { ...progress.values, password: '', passwordConfirmation: '' },
});

/** Leaving the screen discards the progress: there is no other way to change the address. */
export function useRegistrationProgress() {
  const [progress, setProgress] = usePersistedState('registration', INITIAL_PROGRESS, withoutPasswords);
  const update = (part: Partial<RegistrationProgress>) =>
    setProgress((previous) => ({ ...previous, ...part }));
  return [progress, update] as const;
}
