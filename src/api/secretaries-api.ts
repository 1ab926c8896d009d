import { parseSecretaries } from '@/model/parsers/bots';
import { parseOne } from '@/model/parsers/parser';
import type { SecretariesSettings } from '@/model/types/bots';
import { AUTH, apiClient } from '@/session/api-client';

export async function getSecretaries(): Promise<SecretariesSettings> {
  return parseOne(await apiClient.get('/secretaries', AUTH), parseSecretaries);
}

/** Replaces all rules. */
export async function saveSecretaries({
  paused,
  rules,
}: Pick<SecretariesSettings, 'paused' | 'rules'>): Promise<SecretariesSettings> {
  const rulesWithoutNulls = rules.map((rule) =>
    Object.fromEntries(Object.entries(rule).filter(([, id]) => id)),
  );
  return parseOne(
    await apiClient.put('/secretaries', { paused, rules: rulesWithoutNulls }, AUTH),
    parseSecretaries,
  );
}
