import { useEffect, useState } from 'react';
import { getActiveAccountScope } from '@/core/account-scope';
import { isDecoyMode } from '@/core/current-account';
import { readReloadItem, writeReloadItem } from '@/core/reload-state';

interface Begun<Value> {
  /** The account; null without a session. */
  by: string | null;
  value: Value;
}

/** Returns the saved value, but not to another account or behind the decoy PIN. */
export function readPersistedState<Value>(name: string): Value | null {
  const begun = readReloadItem<Begun<Value>>(name);
  return begun && begun.by === getActiveAccountScope() && !isDecoyMode() ? begun.value : null;
}

/** Saves a value; null deletes it. */
export const writePersistedState = (name: string, value: unknown): void =>
  void writeReloadItem(name, value === null ? null : { by: getActiveAccountScope(), value });

/**
 * State that survives a reload or an app restart: a phone may kill the app while the user reads their mail or
 * makes a call. It is cleared when the screen closes, and after an hour, since the server forgets codes,
 * calls and confirmations.
 */
export function usePersistedState<Value>(
  name: string,
  nothing: Value,
  withoutSecrets = (value: Value) => value,
) {
  const [value, setValue] = useState(() => readPersistedState<Value>(name) ?? nothing);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a changed value is saved
  useEffect(() => {
    writePersistedState(name, value === nothing ? null : withoutSecrets(value));
  }, [name, value]);
  useEffect(() => () => writePersistedState(name, null), [name]);
  return [value, setValue] as const;
}

type CodeNote = 'registration-code' | 'reset-code' | 'email-change-code' | 'child-code' | 'child-link-code';

/** Address to which a code was sent. */
export const useCodeAddress = (name: CodeNote) => usePersistedState<string | null>(name, null);
