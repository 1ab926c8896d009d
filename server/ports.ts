/**
 * The ports of `npm start`, as the environment names them. What is wrong with one is said in a line with the
 * way out, before minutes go into building a page for it.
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
      giveUp(explainPort(error as NodeJS.ErrnoException) ?? String(error));
    }
    probe.close();
    await once(probe, 'close');
  }
}

/** undefined when the error is about something else. */
export function explainPort({ code, port }: NodeJS.ErrnoException & { port?: number }) {
  const name = Object.entries(ports).find((entry) => entry[1] === port)?.[0];
  if (!name || !port || (code !== 'EADDRINUSE' && code !== 'EACCES')) return undefined;
  const why = code === 'EACCES' ? 'may not be used' : 'is taken, perhaps by Kestrup itself';
  const other = port < 65_000 ? Math.max(port, 1024) + 10 : port - 10;
  return `Port ${port} ${why}. Choose another: ${startWith(`KESTRUP_${name.toUpperCase()}_PORT`, other)}`;
}

/** With what was chosen before as well: without it the next start would meet the same obstacles again. */
export function startWith(variable: string, choice: string | number) {
  const choices = Object.entries({ ...process.env, [variable]: choice })
    .filter(([name]) => /^KESTRUP_(DATA|(WEB|API|CONTROL|APPS)_PORT)$/.test(name))
    .map(([name, value]) => `${name}=${/\s/.test(String(value)) ? `'${value}'` : value}`)
    .sort(); // the system's own order differs
  return `${choices.join(' ')} npm start`;
}

function readPort(name: string, usual: number) {
  const text = process.env[name];
  if (!text) return usual;
  const port = Number(text);
  if (Number.isInteger(port) && port > 0 && port < 65_536) return port;
  return giveUp(`${name} must be a port number between 1 and 65535, not "${text}".`);
}

function giveUp(text: string): never {
  console.error(text);
  process.exit(1);
}
