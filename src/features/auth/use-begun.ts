import { useEffect, useState } from 'react';
import { getActiveAccountScope } from '@/core/account-scope';
import { readNote, writeNote } from '@/core/notes';
import { isDecoyMode } from '@/core/this-account';

interface Begun<Value> {
  /** Null without a session. */
  by: string | null;
  value: Value;
}

/** Whoever signs in next, or has the decoy PIN, sees nothing of it. */
export function readBegun<Value>(name: string): Value | null {
  const begun = readNote<Begun<Value>>(name);
  return begun && begun.by === getActiveAccountScope() && !isDecoyMode() ? begun.value : null;
}

/** Null forgets it. */
export const writeBegun = (name: string, value: unknown): void =>
  void writeNote(name, value === null ? null : { by: getActiveAccountScope(), value });

/**
 * A state that outlives the page or the app, which a phone may drop while its owner reads his mail or makes his call. It
 * ends with the screen, and after an hour: the server forgets codes, calls and what was confirmed.
 */
export function useBegun<Value>(name: string, nothing: Value, withoutSecrets = (value: Value) => value) {
  const [value, setValue] = useState(() => readBegun<Value>(name) ?? nothing);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another value is noted
  useEffect(() => {
    writeBegun(name, value === nothing ? null : withoutSecrets(value));
  }, [name, value]);
  useEffect(() => () => writeBegun(name, null), [name]);
  return [value, setValue] as const;
}

type CodeNote = 'registration-code' | 'reset-code' | 'email-change-code' | 'child-code' | 'child-link-code';

/** Where a code is on its way to. */
export const useAskedAddress = (name: CodeNote) => useBegun<string | null>(name, null);
