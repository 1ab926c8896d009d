import { useEffect, useState } from 'react';
import { getActiveAccountScope } from '@/core/account-scope';
import { isDecoyMode } from '@/core/current-account';
import { readReloadItem, writeReloadItem } from '@/core/reload-state';

interface PersistedValue<Value> {
  /** The account; null without a session. */
  by: string | null;
  value: Value;
}

/** Returns the saved value, but not to another account or behind the decoy PIN. */
export function readPersistedState<Value>(name: string): Value | null {
  const stored = readReloadItem<PersistedValue<Value>>(name);
  return stored && stored.by === getActiveAccountScope() && !isDecoyMode() ? stored.value : null;
}

/** Saves a value; null deletes it. */
export const writePersistedState = (name: string, value: unknown): void =>
  void writeReloadItem(name, value === null ? null : { by: getActiveAccountScope(), value });

/**
 * Keeps state across a reload or an app restart: a phone may kill the app while the user reads their mail or
 * makes a call. The state is cleared when the screen closes, and after an hour, since the server forgets
 * codes, calls and confirmations.
 */
export function usePersistedState<Value>(
  name: string,
  initialValue: Value,
  removeSecrets = (value: Value) => value,
) {
  const [value, setValue] = useState(() => readPersistedState<Value>(name) ?? initialValue);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a changed value is saved
  useEffect(() => {
    writePersistedState(name, value === initialValue ? null : removeSecrets(value));
  }, [name, value]);
  useEffect(() => () => writePersistedState(name, null), [name]);
  return [value, setValue] as const;
}

type CodePurpose =
  'registration-code' | 'reset-code' | 'email-change-code' | 'child-code' | 'child-link-code';

/** Address to which a code was sent. */
export const useCodeAddress = (name: CodePurpose) => usePersistedState<string | null>(name, null);
