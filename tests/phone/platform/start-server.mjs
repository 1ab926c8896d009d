/**
 * Starts a local server with demo users for all tests of a run, and creates a folder for their temporary
 * files.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startServer } from '../../helpers/server.ts';

export default async function start() {
  process.env.TMPDIR = mkdtempSync(path.join(tmpdir(), 'kestrup-phones-'));
  const server = await startServer({ demoData: true, demoPassword: 'demo-pass-1' });
  process.env.EXPO_PUBLIC_API_URL = server.url;
  globalThis.phoneTestServer = server;
}
