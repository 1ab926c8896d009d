// `npm run dev`: the local server restarts and the page reloads when their sources change.
import { spawn } from 'node:child_process';
import { pageAddresses } from './page-addresses.mjs';

const webPort = process.env.KESTRUP_WEB_PORT || '8080';
const env = {
  ...process.env,
  ...pageAddresses(),
  EXPO_OFFLINE: '1',
  EXPO_NO_TELEMETRY: '1',
  KESTRUP_WEB_PORT: webPort,
  KESTRUP_NO_WEB: '1', // the page comes from the bundler
};
const children = [
  spawn('node', ['--watch-path=server', 'server/main.ts'], { stdio: 'inherit', env }),
  spawn('expo', ['start', '--web', '--port', webPort], { stdio: 'inherit', env }),
];
const stop = () => {
  for (const child of children) child.kill('SIGINT');
};
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
for (const child of children) child.on('exit', stop);
