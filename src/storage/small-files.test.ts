import { afterEach, expect, test } from 'vitest';
import { setDecoyMode } from '@/core/this-account';
import { documentPath } from '@/platform/files';
import { smallEntry, smallFile } from './small-files';

afterEach(() => setDecoyMode(false));

test.each([
  ['a file', () => smallFile(documentPath('habits.json'))],
  ['an entry', () => smallEntry('habits')],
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
