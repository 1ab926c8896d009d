// `npm start`: the built web app and the local server.
import { buildWeb } from './build-web.mjs';
import { pageAddresses } from './page-addresses.mjs';

Object.assign(process.env, pageAddresses());
buildWeb();
await import('../server/main.ts');
