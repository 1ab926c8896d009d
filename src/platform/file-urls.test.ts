import { resolveObjectURL } from 'node:buffer';
import { expect, test } from 'vitest';
import { createFileUrl, revokeSentFileUrl } from './file-urls';
import { retainUrl } from './retained-urls';

test.each([
  ['that is not displayed is released', [], []],
  ['that a bubble displays is kept, but not its original', ['copy'], ['copy']],
  ['that has returned to a composer can be sent again', ['original'], ['original', 'copy']],
])('a sent image %s', (_, held, left) => {
  const original = createFileUrl(new Blob(['pasted']));
  const addresses = { original, copy: createFileUrl(new Blob(['smaller']), original) };
  for (const which of held) retainUrl(addresses[which as 'copy']);
  revokeSentFileUrl(addresses.copy);
  const isThere = ([, address]: [string, string]) => resolveObjectURL(address) !== undefined;
  expect(Object.entries(addresses).filter(isThere)).toEqual(left.map((which) => [which, expect.anything()]));
});
