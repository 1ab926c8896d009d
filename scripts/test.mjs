// `npm test`: all checks that must pass before a change may land, the quick ones first.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';

import { TEST_API_PORT, TEST_URL } from '../tests/browser/environment.ts';

const defaultEnv = { ...process.env, EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', CI: '1' };
/** The web app is built for one server, here that of the browser tests. */
const webAppEnv = {
  ...defaultEnv,
  EXPO_PUBLIC_API_URL: `http://localhost:${TEST_API_PORT}`,
  EXPO_PUBLIC_SHORT_LINK_SITE: TEST_URL,
};

const QUICK_CHECKS = [
  ['types', 'tsc', '--noEmit', '--pretty'],
  ['lint', 'biome', 'check', '--error-on-warnings'],
];
const UNIT_TESTS = ['unit and integration tests', 'vitest', 'run'];
const WEB_APP = ['web app', 'node', 'scripts/build-web.mjs', 'dist/web-test'];
/** These run alongside the browser tests, on the resources they leave free. */
const PHONE_CHECKS = [
  ['Android project', 'node', 'scripts/android-project.mjs'],
  ['Android bundle', 'expo', 'export', '--platform', 'android', '--output-dir', 'dist/android'],
  ['smoke test of the phone build', 'jest', '--maxWorkers=2'],
];
const BROWSER_TESTS = ['browser tests', 'playwright', 'test'];

/** Number of final lines repeated at the end for each failed step: test runners list the failures there. */
const FAILURE_TAIL_LINES = 80;

let passedCount = 0;
const failedSteps = [];

/** Runs a step and prints its output: as it arrives or, in the background, once the step has finished. */
async function run([name, command, ...args], { isInBackground = false, env = defaultEnv } = {}) {
  const startedAt = Date.now();
  if (!isInBackground) console.log(`\n── ${name}`);
  const step = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], env });
  const chunks = [];
  for (const stream of [step.stdout, step.stderr]) {
    stream.on('data', (chunk) => {
      chunks.push(chunk);
      if (!isInBackground) process.stdout.write(chunk);
    });
  }
  const closed = once(step, 'close');
  const [status] = await once(step, 'exit');
  // Processes that a step leaves running may keep its output open forever.
  await Promise.race([closed, sleep(1000)]);
  const output = Buffer.concat(chunks).toString();
  const seconds = Math.round((Date.now() - startedAt) / 1000);
  if (isInBackground) console.log(`\n── ${name}\n${output}`);
  console.log(`── ${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${seconds} s`);
  if (status === 0) passedCount += 1;
  else failedSteps.push({ name, end: output.trimEnd().split('\n').slice(-FAILURE_TAIL_LINES).join('\n') });
}

async function runPhoneChecks() {
  for (const step of PHONE_CHECKS) await run(step, { isInBackground: true });
}

for (const step of QUICK_CHECKS) await run(step);
await Promise.all([run(UNIT_TESTS), run(WEB_APP, { isInBackground: true, env: webAppEnv })]);
await Promise.all([run(BROWSER_TESTS), runPhoneChecks()]);
rmSync('dist/android', { recursive: true, force: true });

// Repeats the failures for readers who only see the last lines of a long log.
const failureTails = failedSteps.map(({ name, end }) => `\n── ${name}: FAILED, and ended with\n${end}\n`);
const names = failedSteps.map(({ name }) => name).join(', ');
const summary = `${failureTails.join('')}\n${passedCount} passed, ${failedSteps.length} failed${names && `: ${names}`}\n`;
process.stdout.write(summary, () => process.exit(failedSteps.length === 0 ? 0 : 1));
