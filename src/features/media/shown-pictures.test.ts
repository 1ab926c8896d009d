import { expect, test } from 'vitest';
import { addressOfFile } from '@/platform/picked-files';
import { keepSentPicture, sentPicture } from './shown-pictures';

test('a sent image keeps the URI it had while being sent, unless that belongs to another tab', () => {
  const own = addressOfFile(new Blob(['photo']));
  const addresses = { own, foreign: URL.createObjectURL(new Blob(['photo'])), phone: 'file:///photo.jpg' };
  for (const [id, address] of Object.entries(addresses)) keepSentPicture(id, address);
  expect(Object.keys(addresses).map(sentPicture)).toEqual([own, undefined, addresses.phone]);
});
