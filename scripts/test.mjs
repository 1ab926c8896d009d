// `npm test`: everything that must hold before a change may land, the quick checks first.
import { spawnSync } from 'node:child_process';
import { rmSync } from 'node:fs';

import { TEST_API_PORT, TEST_URL } from '../tests/browser/address.ts';

const env = { ...process.env, EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', CI: '1' };
/** The page is built for one server: here the one of the browser tests. */
const pageEnv = {
  ...env,
  EXPO_PUBLIC_API_URL: `http://localhost:${TEST_API_PORT}`,
  EXPO_PUBLIC_SHORT_LINK_SITE: TEST_URL,
};

const STEPS = [
  ['types', 'tsc', '--noEmit'],
  ['lint', 'biome', 'check', '--error-on-warnings'],
  ['unit and integration tests', 'vitest', 'run'],
  ['Android project', 'node', 'scripts/android-project.mjs'],
  ['Android bundle', 'expo', 'export', '--platform', 'android', '--output-dir', 'dist/android'],
  ['smoke test of the phone build', 'jest'],
  ['web app', 'node', 'scripts/build-web.mjs', 'dist/web-test'],
  ['browser tests', 'playwright', 'test'],
];

let failed = 0;
for (const [name, command, ...args] of STEPS) {
  const started = Date.now();
  console.log(`\n── ${name}`);
  const { status } = spawnSync(command, args, {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: name === 'web app' ? pageEnv : env,
  });
  const seconds = Math.round((Date.now() - started) / 1000);
  console.log(`── ${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${seconds} s`);
  if (status !== 0) failed += 1;
}
rmSync('dist/android', { recursive: true, force: true });

console.log(`\n${STEPS.length - failed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);
