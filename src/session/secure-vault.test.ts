import { expect, test } from 'vitest';
import * as vault from './secure-vault';

test('unreadable entries count as missing', async () => {
  const { cachedUser, decoyScenarioIds } = vault.SecureVaultKeys;
  for (const text of ['not json', 'null', '{"name":"no id"}', '5']) {
    await vault.secureVault.setItem(cachedUser, text);
    expect(await vault.getCachedUser()).toBeNull();
  }
  await vault.secureVault.setItem(decoyScenarioIds, '{"a":1}');
  expect(await vault.getDecoyScenarioIds()).toBeNull();
  await vault.setDecoyScenarioIds([]);
  expect(await vault.getDecoyScenarioIds()).toEqual([]);
});

test('an installation keeps its id', async () => {
  const id = await vault.getOrCreateDeviceId();
  expect(id).toMatch(/^device-[0-9a-z]+-\d+$/);
  expect(await vault.getOrCreateDeviceId()).toBe(id);
});
