import { expect, test, vi } from 'vitest';
import { getConnectionType } from './network.web';

test.each([
  ['a phone that reports nothing', undefined, false, null],
  ['a phone on mobile data', { type: 'cellular' }, false, 'CELLULAR'],
  ['a computer that reports nothing', undefined, true, 'WIFI'],
  ['a computer that reports only its speed', {}, true, 'WIFI'],
])('the connection type of %s is recognized or guessed', async (_, connection, hasMouse, type) => {
  vi.stubGlobal('navigator', { connection });
  vi.stubGlobal('window', { matchMedia: () => ({ matches: hasMouse }) });
  expect(await getConnectionType()).toBe(type);
});
