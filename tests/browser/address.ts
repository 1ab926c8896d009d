import { existsSync } from 'node:fs';

/**
 * Beside a server that somebody uses on this machine, and beside the tests of another work tree. The page is built for
 * its API.
 */
export const TEST_PORT = Number(process.env.KESTRUP_TEST_PORT ?? 8180);
export const TEST_URL = `http://localhost:${TEST_PORT}`;
export const TEST_API_PORT = TEST_PORT + 1;
export const TEST_CONTROL_PORT = TEST_PORT + 2;

/** The password of every demo person. */
export const DEMO_PASSWORD = 'demo-pass-1';

/** Debian's, or the one that Playwright has fetched (scripts/test-tools.mjs). */
const browser = (path: string, channel?: string) =>
  existsSync(path) ? { executablePath: path } : { channel };

/** Without the windows and menus of a whole browser, which cost more than our page. */
export const BROWSER = browser('/usr/bin/chromium-headless-shell');

/** For files and several tabs at once, whose faults the small one does not show. */
export const WHOLE_BROWSER = browser('/usr/bin/chromium', 'chromium');

export const BROWSER_ARGS = [
  '--no-sandbox',
  // Most windows are closed before faster forms of their code would pay for being made.
  '--js-flags=--liftoff-only --no-maglev --no-turbofan',
  '--use-fake-device-for-media-stream=device-count=2',
  '--use-fake-ui-for-media-stream',
  '--allow-loopback-in-peer-connection', // two windows of a machine without a network
];
