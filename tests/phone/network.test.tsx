import { expect, jest, test } from '@jest/globals';
import type { NetworkState } from 'expo-network';

let emitNetworkState: (state: object) => void;
jest.doMock('expo-network', () => ({
  ...jest.requireActual<object>('expo-network'),
  addNetworkStateListener(listener: (state: NetworkState) => void) {
    emitNetworkState = listener as typeof emitNetworkState;
  },
}));
const { isOnline } = require('@/platform/network') as typeof import('@/platform/network');

test.each([
  ['NONE', false, false],
  ['UNKNOWN', false, true], // a type of network that the package does not know
  ['NONE', false, false], // offline again, so that the next row changes the state
  ['WIFI', true, true],
])('a network of type %s, connected: %s, counts as online: %s', (type, isConnected, isExpected) => {
  emitNetworkState({ type, isConnected, isInternetReachable: false });
  expect(isOnline()).toBe(isExpected);
});
