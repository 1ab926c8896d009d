import { afterEach, expect, test } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { documentPath } from '@/platform/files';
import { decoyAwareFile, decoyAwareVaultEntry } from './decoy-aware-files';

afterEach(() => setDecoyMode(false));

test.each([
  ['a file', () => decoyAwareFile(documentPath('habits.json'))],
  ['an entry', () => decoyAwareVaultEntry('habits')],
])('behind the decoy PIN %s starts empty, and is dropped with the decoy chats', async (_name, open) => {
  const real = open();
  await real.write('real');
  setDecoyMode(true);
  const madeUp = open();
  expect(await madeUp.read()).toBeNull();
  await madeUp.write('made up');
  expect(await open().read()).toBe('made up');
  await real.write('late');
  await madeUp.remove();

  setDecoyMode(false);
  await madeUp.write('late, too');
  expect(await open().read()).toBe('late');
  setDecoyMode(true);
  expect(await open().read()).toBeNull();
});
