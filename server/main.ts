/**
 * Starts the local server for a person: the web app, the API, the control port, and data that stay.
 *
 *   KESTRUP_WEB_PORT 8080, KESTRUP_API_PORT 4000, KESTRUP_CONTROL_PORT 4001, KESTRUP_APPS_PORT 4002
 *   KESTRUP_DATA .data
 *   KESTRUP_NO_WEB=1         the page comes from somewhere else, the bundler for example
 *   KESTRUP_DEMO_PASSWORD    one password for all demo accounts made at the first start
 *   KESTRUP_LOG=1            a line for every request
 */
import path from 'node:path';
import type { LocalServer } from './create-server.ts';
import { explainPort, ports, startWith } from './ports.ts';

// The server shares a file of settings with the app, whose folder does not say that it holds modules: Node
// remarks on that at every start, and nobody who starts Kestrup can do anything with it.
process.removeAllListeners('warning');
process.on('warning', (warning: Error & { code?: string }) => {
  if (warning.code !== 'MODULE_TYPELESS_PACKAGE_JSON') console.warn(`${warning.name}: ${warning.message}`);
});

const root = path.dirname(import.meta.dirname);
const dataFolder = path.resolve(root, process.env.KESTRUP_DATA || '.data');
const webUrl = `http://localhost:${ports.web}`;

try {
  await start();
} catch (error) {
  console.error(explain(error as NodeJS.ErrnoException));
  process.exit(1);
}

async function start() {
  const { createServer } = await import('./create-server.ts');
  const server = await createServer({
    dataFolder,
    apiPort: ports.api,
    controlPort: ports.control,
    foreignAppsPort: ports.apps,
    clientOrigins: [webUrl, `http://127.0.0.1:${ports.web}`],
    demoData: true,
    demoPassword: process.env.KESTRUP_DEMO_PASSWORD,
    print: process.env.KESTRUP_LOG ? print : undefined,
  });
  const { serveWebApp } = await import('./web-server.ts');
  const web = process.env.KESTRUP_NO_WEB
    ? null
    : await serveWebApp({ folder: path.join(root, 'dist', 'web'), port: ports.web, apiUrl: server.url });
  // A failed write in a sweep or an event is undone by itself and must not end the server for everybody.
  process.on('uncaughtException', (error) => console.error(error));
  greet(server);

  let isStopping = false;
  const stop = async () => {
    if (isStopping) return;
    isStopping = true;
    try {
      await web?.close();
      await server.close();
      process.exit(0);
    } catch (error) {
      console.error(error);
      process.exit(1);
    }
  };
  process.on('SIGINT', stop);
  process.on('SIGTERM', stop);
}

function greet(server: LocalServer) {
  const accounts = server.people.list().filter(({ isBot }) => !isBot);
  const width = Math.max(0, ...accounts.map(({ email }) => email.length));
  print(`\nKestrup: ${webUrl}\n`);
  print('Sign in as one of these, with e-mail address and password:');
  for (const { email, password, displayName } of accounts.slice(0, 8)) {
    print(`  ${email.padEnd(width)}  ${password ?? '(changed)'}  ${displayName}`);
  }
  print(`\nMailed codes, expected phone calls, switches: ${server.controlUrl}`);
  print('Ctrl+C ends it; the data stay.\n');
}

function print(line: string) {
  process.stdout.write(`${line}\n`);
}

/** One line with the way out for what usually goes wrong. */
function explain(error: NodeJS.ErrnoException) {
  const { code = '', message } = error;
  const another = startWith('KESTRUP_DATA', '/some/folder');
  if (/not a database|disk image is malformed/.test(message)) {
    return `The data in ${dataFolder} are damaged. Delete that folder to begin anew, or choose another: ${another}`;
  }
  if (/database is locked/.test(message)) {
    return `Kestrup is running already with the data in ${dataFolder}. End it, or choose another folder: ${another}`;
  }
  if (/newer version/.test(message)) {
    return `A newer version of Kestrup made the data in ${dataFolder}. Start that one, or choose another folder: ${another}`;
  }
  const isStorage =
    ['EACCES', 'EPERM', 'EROFS', 'ENOTDIR', 'EEXIST', 'ENOSPC'].includes(code) ||
    /readonly database|unable to open database|disk is full|disk I\/O/.test(message);
  const storageText = `The data folder ${dataFolder} cannot be written. Choose another: ${another}`;
  return explainPort(error) ?? (isStorage ? storageText : (error.stack ?? String(error)));
}
