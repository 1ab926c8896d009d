import { expect, test } from 'vitest';
import { createFileUrl } from '@/platform/file-urls';
import { getSentImageUri, retainSentImage } from './displayed-images';

test('a sent image keeps the URI it had while being sent, unless that belongs to another tab', () => {
  const thisTab = createFileUrl(new Blob(['photo']));
  const uris = { thisTab, otherTab: URL.createObjectURL(new Blob(['photo'])), phone: 'file:///photo.jpg' };
  for (const [id, uri] of Object.entries(uris)) retainSentImage(id, uri);
  expect(Object.keys(uris).map(getSentImageUri)).toEqual([thisTab, undefined, uris.phone]);
});
