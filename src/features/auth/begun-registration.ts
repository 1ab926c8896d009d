import { useCanGoBack } from 'expo-router';
import { useEffect, useState } from 'react';
import type { PhoneCallInstruction } from '@/api/auth-service';
import { readNote, writeNote } from '@/core/page-session';
import { parseJson } from '@/core/parse-json';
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

const NOTE = 'registration';
const NOTHING: BegunRegistration = { email: null, call: null, phoneDigits: null, values: EMPTY_REGISTRATION };

function recall(): BegunRegistration {
  const kept = parseJson(readNote(NOTE)) as Partial<BegunRegistration> | null;
  return { ...NOTHING, ...kept, values: { ...EMPTY_REGISTRATION, ...kept?.values } };
}

/** Passwords are typed again. */
function keep(begun: BegunRegistration) {
  const values = { ...begun.values, password: undefined, passwordConfirmation: undefined };
  writeNote(NOTE, JSON.stringify({ ...begun, values }));
}

/**
 * Outlives the page, which a phone may drop while its owner reads his mail or makes his call. Whoever leaves the
 * screen begins anew: there is no other way to another address.
 */
export function useBegunRegistration() {
  const isReloaded = !useCanGoBack();
  const [begun, setBegun] = useState(() => (isReloaded ? recall() : NOTHING));
  useEffect(() => keep(begun), [begun]);
  useEffect(() => () => void writeNote(NOTE, null), []);
  const change = (part: Partial<BegunRegistration>) => setBegun((before) => ({ ...before, ...part }));
  return [begun, change] as const;
}
