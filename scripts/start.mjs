// `npm start`: builds the web app and starts the local server.
import { checkPorts } from '../server/ports.ts';
import { buildWeb } from './build-web.mjs';
import { pageAddresses } from './page-addresses.mjs';

await checkPorts();
Object.assign(process.env, pageAddresses());
await buildWeb();
await import('../server/main.ts');
