/** Runs before each test file: the app finds a phone around it. */
import path from 'node:path';
import { jest } from '@jest/globals';
import { NativeModules } from 'react-native';
import { nativeModules } from './native-modules';
import { Libsodium } from './sodium';

// Not of Expo's.
const RNCWebViewModule = { shouldStartLoadWithLockIdentifier() {} };
Object.assign(NativeModules, { Libsodium, RNCWebViewModule });

jest.resetModules(); // what the preset has loaded still knows the modules that it made up itself
jest.doMock('expo-modules-core', () => ({
  ...jest.requireActual<object>('expo-modules-core'),
  requireOptionalNativeModule: (name: string) => nativeModules[name] ?? null,
  requireNativeModule: (name: string) => {
    if (nativeModules[name]) return nativeModules[name];
    throw new Error(`Cannot find native module '${name}'`);
  },
}));
jest.doMock('react-native-nitro-modules', () => require('./camera').nitroModules);

// The bundler hands the router all files of a folder.
jest.doMock('expo-router/_ctx', () => {
  const { requireContext } = require('expo-router/build/testing-library/context-stubs');
  return { ctx: requireContext(path.resolve('src/routes')) };
});

// These two bring a stand-in of their own for the part that moves and measures.
jest.doMock('react-native-worklets', () => require('react-native-worklets/src/mock'));
jest.doMock('react-native-keyboard-controller', () => require('react-native-keyboard-controller/jest'));

// What a view of the phone's own is told to do, such as to play.
jest.doMock('react-native/Libraries/Utilities/codegenNativeCommands', () => ({
  __esModule: true,
  default: ({ supportedCommands }: { supportedCommands: string[] }) =>
    Object.fromEntries(supportedCommands.map((name) => [name, () => {}])),
}));

// Development logs of the app and of its packages.
console.log = () => {};
// The app works on by itself all the time, not only while a test does something.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });

// What the app still waits for when a test is over does not hold up the end.
for (const name of ['setTimeout', 'setInterval'] as const) {
  const start = globalThis[name] as (...args: unknown[]) => NodeJS.Timeout;
  Object.assign(globalThis, { [name]: (...args: unknown[]) => start(...args).unref() });
}
