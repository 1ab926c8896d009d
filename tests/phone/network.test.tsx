import { expect, jest, test } from '@jest/globals';
import type { NetworkState } from 'expo-network';
import { isOnline } from '@/platform/network';

let mockTell = (_state: object) => {};
jest.mock('expo-network', () => ({
  ...jest.requireActual<object>('expo-network'),
  addNetworkStateListener(listener: (state: NetworkState) => void) {
    mockTell = listener;
  },
}));

test.each([
  ['NONE', false, false],
  ['UNKNOWN', false, true], // a network of a kind that the package does not know
  ['NONE', false, false],
  ['WIFI', true, true],
])('of %s, connected: %s, the app makes online: %s', (type, isConnected, isExpected) => {
  mockTell({ type, isConnected, isInternetReachable: false });
  expect(isOnline()).toBe(isExpected);
});
