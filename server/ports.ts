/**
 * The ports of `npm start`, read from the environment. Problems are reported in one line with a solution,
 * before minutes are spent on building the web app.
 */
import { once } from 'node:events';
import { createServer } from 'node:net';

export const ports = {
  web: readPort('KESTRUP_WEB_PORT', 8080),
  api: readPort('KESTRUP_API_PORT', 4000),
  control: readPort('KESTRUP_CONTROL_PORT', 4001),
  apps: readPort('KESTRUP_APPS_PORT', 4002),
};

export async function checkPorts() {
  for (const port of Object.values(ports)) {
    const probe = createServer().listen(port, '127.0.0.1');
    try {
      await once(probe, 'listening');
    } catch (error) {
      exitWithError(explainPortError(error as NodeJS.ErrnoException) ?? String(error));
    }
    probe.close();
    await once(probe, 'close');
  }
}

/** Returns undefined for any other error. */
export function explainPortError({ code, port }: NodeJS.ErrnoException & { port?: number }) {
  const name = Object.entries(ports).find((entry) => entry[1] === port)?.[0];
  if (!name || !port || (code !== 'EADDRINUSE' && code !== 'EACCES')) return undefined;
  const reason = code === 'EACCES' ? 'may not be used' : 'is taken, perhaps by Kestrup itself';
  const freePort = port < 65_000 ? Math.max(port, 1024) + 10 : port - 10;
  return `Port ${port} ${reason}. Choose another: ${formatStartCommand(`KESTRUP_${name.toUpperCase()}_PORT`, freePort)}`;
}

/** Includes earlier choices; without them the next start would run into the same problems again. */
export function formatStartCommand(name: string, value: string | number) {
  const settings = Object.entries({ ...process.env, [name]: value })
    .filter(([key]) => /^KESTRUP_(DATA|(WEB|API|CONTROL|APPS)_PORT)$/.test(key))
    .map(([key, setting]) => `${key}=${/\s/.test(String(setting)) ? `'${setting}'` : setting}`)
    .sort(); // the order of the environment differs between systems
  return `${settings.join(' ')} npm start`;
}

function readPort(name: string, defaultPort: number) {
  const text = process.env[name];
  if (!text) return defaultPort;
  const port = Number(text);
  if (Number.isInteger(port) && port > 0 && port < 65_536) return port;
  return exitWithError(`${name} must be a port number between 1 and 65535, not "${text}".`);
}

function exitWithError(text: string): never {
  console.error(text);
  process.exit(1);
}
