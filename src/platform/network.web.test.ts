import { expect, test, vi } from 'vitest';
import { getConnectionType } from './network.web';

test.each([
  ['a phone that reports nothing', null, { connection: undefined, hasMouse: false }],
  ['a phone on mobile data', 'CELLULAR', { connection: { type: 'cellular' }, hasMouse: false }],
  ['a computer that reports nothing', 'WIFI', { connection: undefined, hasMouse: true }],
  ['a computer that reports only its speed', 'WIFI', { connection: {}, hasMouse: true }],
])('the connection type of %s is %s', async (_, type, { connection, hasMouse }) => {
  vi.stubGlobal('navigator', { connection });
  vi.stubGlobal('window', { matchMedia: () => ({ matches: hasMouse }) });
  expect(await getConnectionType()).toBe(type);
});
