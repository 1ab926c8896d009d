import { expect, test, vi } from 'vitest';
import { connectionType } from './network.web';

test.each([
  ['a phone that tells nothing', undefined, false, null],
  ['a phone on mobile data', { type: 'cellular' }, false, 'CELLULAR'],
  ['a computer that tells nothing', undefined, true, 'WIFI'],
  ['a computer that tells its speed only', {}, true, 'WIFI'],
])('the connection type of %s', async (_, connection, hasMouse, type) => {
  vi.stubGlobal('navigator', { connection });
  vi.stubGlobal('window', { matchMedia: () => ({ matches: hasMouse }) });
  expect(await connectionType()).toBe(type);
});
