import { expect, test, vi } from 'vitest';
import {
  onAccountScopeChange,
  sanitizeAccountScope,
  setActiveAccountScope,
  waitForAccountScope,
} from '@/core/account-scope';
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

test('waiting for an account continues after a change to none', async () => {
  const listener = vi.fn();
  const unsubscribe = onAccountScopeChange(listener);
  const nextScope = waitForAccountScope();
  for (const scope of [null, 'a', 'a', null, 'b']) setActiveAccountScope(scope);
  expect(await nextScope).toBe('a');
  expect(listener.mock.calls).toEqual([['a'], [null], ['b']]);
  unsubscribe();
  expect(sanitizeAccountScope('a.b@c d_e-1')).toBe('a_b_c_d_e-1');
});
