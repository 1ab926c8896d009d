import { expect, test } from 'vitest';
import { createFileUrl } from '@/platform/file-urls';
import { getSentImageUri, retainSentImage } from './displayed-images';

test('a sent image keeps the URI it had while being sent, unless that belongs to another tab', () => {
  const own = createFileUrl(new Blob(['photo']));
  const addresses = { own, foreign: URL.createObjectURL(new Blob(['photo'])), phone: 'file:///photo.jpg' };
  for (const [id, address] of Object.entries(addresses)) retainSentImage(id, address);
  expect(Object.keys(addresses).map(getSentImageUri)).toEqual([own, undefined, addresses.phone]);
});
