// Tests of the Android app. Everything else is tested with Vitest and Playwright.
const preset = require('jest-expo/android/jest-preset');

const SOURCES = '\\.[jt]sx?$';
const [babelJest, babelOptions] = preset.transform[SOURCES];

module.exports = {
  ...preset,
  testMatch: ['<rootDir>/tests/phone/**/*.test.tsx'],
  globalSetup: '<rootDir>/tests/phone/platform/start-server.mjs',
  globalTeardown: '<rootDir>/tests/phone/platform/stop-server.mjs',
  setupFiles: [
    ...preset.setupFiles,
    'react-native-gesture-handler/jestSetup',
    '<rootDir>/tests/phone/platform/setup.ts',
  ],
  setupFilesAfterEnv: ['<rootDir>/tests/phone/platform/async-timeout.ts'],
  // Runs animations on the JS thread: tests have no UI thread.
  resolver: 'react-native-reanimated/jest/resolver',
  transform: {
    // Compiles the sources with the same options as the app.
    [`<rootDir>/src/.*${SOURCES}`]: [
      babelJest,
      { ...babelOptions, caller: { ...babelOptions.caller, supportsReactCompiler: true } },
    ],
    ...preset.transform,
  },
  // These packages only ship ES modules.
  transformIgnorePatterns: preset.transformIgnorePatterns.map((pattern) =>
    pattern.replace('(?!(', '(?!(@noble|@legendapp|'),
  ),
  testTimeout: 180_000,
};
