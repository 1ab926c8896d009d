/**
 * Starts the local server for interactive use: the web app, the API, the control port, and persistent data.
 *
 *   KESTRUP_WEB_PORT 8080, KESTRUP_API_PORT 4000, KESTRUP_CONTROL_PORT 4001, KESTRUP_APPS_PORT 4002
 *   KESTRUP_DATA .data
 *   KESTRUP_NO_WEB=1         the page is served by something else, such as the bundler
 *   KESTRUP_DEMO_PASSWORD    one password for all demo accounts created on the first start
 *   KESTRUP_LOG=1            a line for every request
 */
import path from 'node:path';
import type { LocalServer } from './create-server.ts';
import { explainPortError, formatStartCommand, ports } from './ports.ts';

// The server shares a settings file with the app, whose folder is not marked as containing ES modules. Node
// warns about that on every start, and there is nothing users of Kestrup can do about it.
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
  console.error(explainStartError(error as NodeJS.ErrnoException));
  process.exit(1);
}

async function start() {
  const { createServer } = await import('./create-server.ts');
  const server = await createServer({
    dataFolder,
    apiPort: ports.api,
    controlPort: ports.control,
    thirdPartyAppsPort: ports.apps,
    clientOrigins: [webUrl, `http://127.0.0.1:${ports.web}`],
    demoData: true,
    demoPassword: process.env.KESTRUP_DEMO_PASSWORD,
    print: process.env.KESTRUP_LOG ? print : undefined,
  });
  const { serveWebApp } = await import('./web-server.ts');
  const web = process.env.KESTRUP_NO_WEB
    ? null
    : await serveWebApp({ folder: path.join(root, 'dist', 'web'), port: ports.web, apiUrl: server.url });
  // A failed write in a periodic task or event handler is rolled back. It must not stop the server for
  // everyone.
  process.on('uncaughtException', (error) => console.error(error));
  printWelcome(server);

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

function printWelcome(server: LocalServer) {
  const accounts = server.people.list().filter(({ isBot }) => !isBot);
  const width = Math.max(0, ...accounts.map(({ email }) => email.length));
  print(`\nKestrup: ${webUrl}\n`);
  print('Sign in with one of these demo accounts (email address, password, name):');
  for (const { email, password, displayName } of accounts.slice(0, 8)) {
    print(`  ${email.padEnd(width)}  ${password ?? '(changed)'}  ${displayName}`);
  }
  print(`\nEmailed codes, expected phone calls and test switches: ${server.controlUrl}`);
  print('Press Ctrl+C to stop. Your data is kept.\n');
}

function print(line: string) {
  process.stdout.write(`${line}\n`);
}

/** Explains common errors in one line, with a solution. */
function explainStartError(error: NodeJS.ErrnoException) {
  const { code = '', message } = error;
  const command = formatStartCommand('KESTRUP_DATA', '/some/folder');
  if (/not a database|disk image is malformed/.test(message)) {
    return `The data in ${dataFolder} is damaged. Delete that folder to start from scratch, or choose another: ${command}`;
  }
  if (/database is locked/.test(message)) {
    return `Kestrup is already running with the data in ${dataFolder}. Stop it, or choose another folder: ${command}`;
  }
  if (/newer version/.test(message)) {
    return `The data in ${dataFolder} belongs to a newer version of Kestrup. Start that version, or choose another folder: ${command}`;
  }
  const isStorageError =
    ['EACCES', 'EPERM', 'EROFS', 'ENOTDIR', 'EEXIST', 'ENOSPC'].includes(code) ||
    /readonly database|unable to open database|disk is full|disk I\/O/.test(message);
  const storageText = `The data folder ${dataFolder} cannot be written. Choose another: ${command}`;
  return explainPortError(error) ?? (isStorageError ? storageText : (error.stack ?? String(error)));
}
