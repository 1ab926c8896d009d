import { expect, test } from 'vitest';
import { setConnectionTypeForTest } from '@/platform/network.node';
import { isAutoDownloadAllowed } from './auto-download';

test.each([
  ['CELLULAR', false],
  ['WIFI', true],
  ['ETHERNET', true],
  ['UNKNOWN', false],
  [null, false],
])('on a connection of type %s, videos are downloaded automatically: %s', async (type, isAllowed) => {
  setConnectionTypeForTest(type);
  expect(await isAutoDownloadAllowed('video')).toBe(isAllowed);
  expect(await isAutoDownloadAllowed('photo')).toBe(true);
});
