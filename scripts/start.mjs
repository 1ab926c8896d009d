// `npm start`: the built web app and the local server.
import { buildWeb } from './build-web.mjs';

buildWeb();
await import('../server/main.ts');
