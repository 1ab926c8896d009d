/** Serves the built web app and an API with fresh demo users while the browser tests run. */
import { createServer } from '../../server/create-server.ts';
import { serveWebApp } from '../../server/web-server.ts';
import { DEMO_PASSWORD, TEST_API_PORT, TEST_CONTROL_PORT, TEST_PORT, TEST_URL } from './environment.ts';

const server = await createServer({
  apiPort: TEST_API_PORT,
  controlPort: TEST_CONTROL_PORT,
  clientOrigins: [TEST_URL],
  demoData: true,
  switches: { ringMs: 120_000 }, // a slow test must not miss its call
  demoPassword: DEMO_PASSWORD,
});
await serveWebApp({ folder: 'dist/web-test', port: TEST_PORT, apiUrl: server.url });
