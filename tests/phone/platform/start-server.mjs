/** A local server with demo people for all tests of a run. */
import { startServer } from '../../helpers/server.ts';

export default async function start() {
  const server = await startServer({ demoData: true, demoPassword: 'demo-pass-1' });
  process.env.EXPO_PUBLIC_API_URL = server.url;
  globalThis.phoneTestServer = server;
}
