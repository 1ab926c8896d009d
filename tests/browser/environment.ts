import { existsSync } from 'node:fs';

/**
 * Separate ports: a server may already be running on this machine, and so may the tests of another work tree.
 * The web app is built for `TEST_API_PORT`.
 */
export const TEST_PORT = Number(process.env.KESTRUP_TEST_PORT ?? 8180);
export const TEST_URL = `http://localhost:${TEST_PORT}`;
export const TEST_API_PORT = TEST_PORT + 1;
export const TEST_CONTROL_PORT = TEST_PORT + 2;

/** The password of all demo users. */
export const DEMO_PASSWORD = 'demo-pass-1';

/** Debian's browser, or the one that Playwright has downloaded (scripts/test-tools.mjs). */
const findBrowser = (path: string, channel?: string) =>
  existsSync(path) ? { executablePath: path } : { channel };

/** The headless shell: the UI of a full browser would cost more than our page. */
export const BROWSER = findBrowser('/usr/bin/chromium-headless-shell');

/** The full browser, for files and several tabs at once: the headless shell does not reproduce their bugs. */
export const FULL_BROWSER = findBrowser('/usr/bin/chromium', 'chromium');

export const BROWSER_ARGS = [
  '--no-sandbox',
  // Most windows are closed before optimised code would pay off.
  '--js-flags=--liftoff-only --no-maglev --no-turbofan',
  '--use-fake-device-for-media-stream=device-count=2',
  '--use-fake-ui-for-media-stream',
  '--allow-loopback-in-peer-connection', // for calls between two windows on a machine without a network
];
