import { afterEach, expect, test } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { documentPath } from '@/platform/files';
import { decoyAwareFile, decoyAwareVaultEntry } from './decoy-aware-files';

afterEach(() => setDecoyMode(false));

test.each([
  ['a file', () => decoyAwareFile(documentPath('habits.json'))],
  ['an entry', () => decoyAwareVaultEntry('habits')],
])('behind the decoy PIN, %s starts empty and is discarded with the decoy chats', async (_name, open) => {
  const realFile = open();
  await realFile.write('real');
  setDecoyMode(true);
  const decoyFile = open();
  expect(await decoyFile.read()).toBeNull();
  await decoyFile.write('decoy');
  expect(await open().read()).toBe('decoy');
  await realFile.write('late');
  await decoyFile.remove();

  setDecoyMode(false);
  await decoyFile.write('late, too');
  expect(await open().read()).toBe('late');
  setDecoyMode(true);
  expect(await open().read()).toBeNull();
});
