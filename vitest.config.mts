import path from 'node:path';
import { defineConfig } from 'vitest/config';
import { PATIENCE_MS } from './tests/helpers/time-limit.mts';
import { watchTurns } from './tests/helpers/turns.mts';

export default defineConfig({
  plugins: [watchTurns()],
  resolve: {
    alias: { '@': path.resolve(import.meta.dirname, 'src') },
    // A platform module's test variant stands beside it: files.ts, files.web.ts, files.node.ts.
    extensions: ['.node.ts', '.ts', '.tsx', '.mjs', '.js', '.json'],
  },
  define: { __DEV__: 'false' },
  test: {
    // A port that nothing may listen on: what a test leaves unanswered must not reach a Kestrup that runs beside it.
    env: { EXPO_PUBLIC_API_URL: 'http://localhost:1' },
    include: ['src/**/*.test.ts', 'server/**/*.test.ts', 'tests/integration/**/*.test.ts'],
    pool: 'threads', // a process for each file would cost half as much again
    // Generous: a busy machine is no fault of the code.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: PATIENCE_MS } },
    globalSetup: ['tests/helpers/build-client.ts'],
    setupFiles: ['patience', 'own-browser', 'keys-under-way'].map((name) => `tests/helpers/${name}.ts`),
    // The form that the web app has, too, which Node itself cannot read.
    server: { deps: { inline: [/react-native-web\/dist\/(?!cjs)/] } },
  },
});
