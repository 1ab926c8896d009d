/** Runs before each test file, and simulates a phone around the app. */
import path from 'node:path';
import { jest } from '@jest/globals';
import { NativeModules } from 'react-native';
import { nativeModules } from './native-modules';
import { Libsodium } from './sodium';

// These are not part of Expo.
const RNCWebViewModule = { shouldStartLoadWithLockIdentifier() {} };
Object.assign(NativeModules, { Libsodium, RNCWebViewModule });

jest.resetModules(); // modules loaded by the preset still refer to its own mocks
jest.doMock('expo-modules-core', () => ({
  ...jest.requireActual<object>('expo-modules-core'),
  requireOptionalNativeModule: (name: string) => nativeModules[name] ?? null,
  requireNativeModule: (name: string) => {
    if (nativeModules[name]) return nativeModules[name];
    throw new Error(`Cannot find native module '${name}'`);
  },
}));
jest.doMock('react-native-nitro-modules', () => require('./camera').nitroModules);

// The bundler passes the router all files of a folder.
jest.doMock('expo-router/_ctx', () => {
  const { requireContext } = require('expo-router/build/testing-library/context-stubs');
  return { ctx: requireContext(path.resolve('src/routes')) };
});

// Both packages ship a mock for their native part, which animates and measures.
jest.doMock('react-native-worklets', () => require('react-native-worklets/src/mock'));
jest.doMock('react-native-keyboard-controller', () => require('react-native-keyboard-controller/jest'));

// Commands to native views, such as to play.
jest.doMock('react-native/Libraries/Utilities/codegenNativeCommands', () => ({
  __esModule: true,
  default: ({ supportedCommands }: { supportedCommands: string[] }) =>
    Object.fromEntries(supportedCommands.map((name) => [name, () => {}])),
}));

// Hides development logs of the app and of its packages.
console.log = () => {};
// The app also updates its state on its own, not only when a test does something.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });

// Timers that are still running when a test is over do not delay the exit.
for (const name of ['setTimeout', 'setInterval'] as const) {
  const start = globalThis[name] as (...args: unknown[]) => NodeJS.Timeout;
  Object.assign(globalThis, { [name]: (...args: unknown[]) => start(...args).unref() });
}
