import path from 'node:path';
import { defineConfig } from 'vitest/config';
import { detectDeadlocks } from './tests/helpers/detect-deadlocks.mts';
import { WAIT_TIMEOUT_MS } from './tests/helpers/time-limit.mts';

export default defineConfig({
  plugins: [detectDeadlocks()],
  resolve: {
    alias: {
      '@': path.resolve(import.meta.dirname, 'src'),
      'react-native': 'react-native-web/dist/index.js',
    },
    // Platform modules have a variant for tests next to them: files.ts, files.web.ts, files.node.ts.
    extensions: ['.node.ts', '.ts', '.tsx', '.mjs', '.js', '.json'],
  },
  define: { __DEV__: 'false' },
  test: {
    // No server listens on this port, so requests that a test does not mock cannot reach a Kestrup running on
    // this machine.
    env: { EXPO_PUBLIC_API_URL: 'http://localhost:1' },
    include: ['src/**/*.test.ts', 'server/**/*.test.ts', 'tests/integration/**/*.test.ts'],
    pool: 'threads', // a process for each file would take 50% longer
    // Generous, because a busy machine is not a bug.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: WAIT_TIMEOUT_MS } },
    globalSetup: ['tests/helpers/build-client.ts'],
    setupFiles: ['extend-wait-timeouts', 'isolated-channels', 'pending-key-generation'].map(
      (name) => `tests/helpers/${name}.ts`,
    ),
    // The build that the web app uses as well, which Node cannot load on its own.
    server: { deps: { inline: [/react-native-web\/dist\/(?!cjs)/] } },
  },
});
