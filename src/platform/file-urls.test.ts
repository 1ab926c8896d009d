import { resolveObjectURL } from 'node:buffer';
import { expect, test } from 'vitest';
import { createFileUrl, revokeSentFileUrl } from './file-urls';
import { retainUrl } from './retained-urls';

test.each([
  ['that is not displayed is released', [], []],
  ['that a bubble displays is kept, but not its original', ['copy'], ['copy']],
  ['that has returned to a composer can be sent again', ['original'], ['original', 'copy']],
])('a sent image %s', (_, retained, left) => {
  const original = createFileUrl(new Blob(['pasted']));
  const urls = { original, copy: createFileUrl(new Blob(['smaller']), original) };
  for (const which of retained) retainUrl(urls[which as 'copy']);
  revokeSentFileUrl(urls.copy);
  const exists = ([, url]: [string, string]) => resolveObjectURL(url) !== undefined;
  expect(Object.entries(urls).filter(exists)).toEqual(left.map((which) => [which, expect.anything()]));
});
