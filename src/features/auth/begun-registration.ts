import { useEffect, useState } from 'react';
import type { PhoneCallInstruction } from '@/api/auth-service';
import { noteBegun, recallBegun } from './begun-notes';
import { EMPTY_REGISTRATION, type RegistrationValues } from './registration-rules';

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

export type RegistrationChange = Partial<Omit<BegunRegistration, 'values'>> & {
  values?: Partial<RegistrationValues>;
};

const NOTE = 'registration';
const NOTHING: BegunRegistration = { email: null, call: null, phoneDigits: null, values: EMPTY_REGISTRATION };

function recall(): BegunRegistration {
  const begun = recallBegun<BegunRegistration>(NOTE);
  return begun ? { ...begun, values: { ...EMPTY_REGISTRATION, ...begun.values } } : NOTHING;
}

/** Passwords are typed again. */
function keep(begun: BegunRegistration) {
  const values = { ...begun.values, password: undefined, passwordConfirmation: undefined };
  noteBegun(NOTE, { ...begun, values });
}

/**
 * Outlives the page or the app, which a phone may drop while its owner reads his mail or makes his call. Whoever leaves
 * the screen begins anew: there is no other way to another address.
 */
export function useBegunRegistration() {
  const [begun, setBegun] = useState(recall);
  useEffect(() => keep(begun), [begun]);
  useEffect(() => () => noteBegun(NOTE, null), []);
  // A password manager fills in several fields before anything is drawn anew.
  const change = (part: RegistrationChange) =>
    setBegun((before) => ({ ...before, ...part, values: { ...before.values, ...part.values } }));
  return [begun, change] as const;
}
