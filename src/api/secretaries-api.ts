import { readSecretaries } from '@/model/readers/bots';
import { readOne } from '@/model/readers/reader';
import type { SecretariesSettings } from '@/model/types/bots';
import { AUTH, apiClient } from '@/session/api-client';

export async function getSecretaries(): Promise<SecretariesSettings> {
  return readOne(await apiClient.get('/secretaries', AUTH), readSecretaries);
}

/** Replaces all rules. */
export async function saveSecretaries({
  paused,
  rules,
}: Pick<SecretariesSettings, 'paused' | 'rules'>): Promise<SecretariesSettings> {
  const filled = rules.map((rule) => Object.fromEntries(Object.entries(rule).filter(([, id]) => id)));
  return readOne(await apiClient.put('/secretaries', { paused, rules: filled }, AUTH), readSecretaries);
}
