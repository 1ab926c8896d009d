// `npm run dev`: restarts the local server and reloads the page when their sources change.
import { spawn } from 'node:child_process';
import { checkPorts, ports } from '../server/ports.ts';
import { pageAddresses } from './page-addresses.mjs';

await checkPorts();
const webPort = String(ports.web);
const env = {
  ...process.env,
  ...pageAddresses(),
  EXPO_OFFLINE: '1',
  EXPO_NO_TELEMETRY: '1',
  KESTRUP_WEB_PORT: webPort,
  KESTRUP_NO_WEB: '1', // the bundler serves the page
};
const children = [
  spawn('node', ['--watch-path=server', '--watch-path=src/model', 'server/main.ts'], {
    stdio: 'inherit',
    env,
  }),
  spawn('expo', ['start', '--web', '--port', webPort], { stdio: 'inherit', env }),
];
const stop = () => {
  for (const child of children) child.kill('SIGINT');
};
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
for (const child of children) child.on('exit', stop);
