import { resolveObjectURL } from 'node:buffer';
import { expect, test } from 'vitest';
import { createFileUrl, revokeSentFileUrl } from './file-urls';
import { retainUrl } from './retained-urls';

type Which = 'original' | 'copy';

test.each<[string, { inUse: Which[]; existing: Which[] }]>([
  ['is released if nothing displays it', { inUse: [], existing: [] }],
  ['is kept while a bubble displays it, but not its original', { inUse: ['copy'], existing: ['copy'] }],
  [
    'is kept while a composer displays its original, so that it can be sent again',
    { inUse: ['original'], existing: ['original', 'copy'] },
  ],
])('the smaller copy of a sent image %s', (_, { inUse, existing }) => {
  const original = createFileUrl(new Blob(['pasted']));
  const urls = { original, copy: createFileUrl(new Blob(['smaller']), original) };
  for (const which of inUse) retainUrl(urls[which]);
  revokeSentFileUrl(urls.copy);
  const exists = (which: Which) => resolveObjectURL(urls[which]) !== undefined;
  expect((['original', 'copy'] as const).filter(exists)).toEqual(existing);
});

test.each([
  ['text/html', 'application/octet-stream'],
  ['application/xhtml+xml', 'application/octet-stream'],
  ['image/svg+xml', 'application/octet-stream'],
  ['', 'application/octet-stream'], // Firefox would detect a page
  ['image/jpeg', 'image/jpeg'],
  ['audio/webm;codecs=opus', 'audio/webm;codecs=opus'],
])('the URL of a file of type "%s" has the type "%s"', (type, expected) => {
  const url = createFileUrl(new Blob(['<script></script>'], { type }));
  expect(resolveObjectURL(url)?.type).toBe(expected);
});
