// The smoke test of the phone build. Everything else is tested with Vitest and Playwright.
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
  setupFilesAfterEnv: ['<rootDir>/tests/phone/platform/patience.ts'],
  // Animations run in the script itself: there is no second thread here.
  resolver: 'react-native-reanimated/jest/resolver',
  transform: {
    // Compiled as the app is.
    [`<rootDir>/src/.*${SOURCES}`]: [
      babelJest,
      { ...babelOptions, caller: { ...babelOptions.caller, supportsReactCompiler: true } },
    ],
    ...preset.transform,
  },
  // These packages come as ES modules only.
  transformIgnorePatterns: preset.transformIgnorePatterns.map((pattern) =>
    pattern.replace('(?!(', '(?!(@noble|@legendapp|'),
  ),
  testTimeout: 180_000,
};
