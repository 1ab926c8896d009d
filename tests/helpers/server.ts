/**
 * The real local server for a test: in memory, on free ports, ready in a few hundred milliseconds.
 *
 *   const server = await startServer();
 *   const anna = await server.createAccount({ username: 'anna_k' });   // sign in with anna.email, anna.password
 *   await server.control('PATCH', '/switches', { failNext: { count: 1, status: 503 } });
 *   await server.close();
 */
import { createServer, type ServerOptions } from '../../server/create-server.ts';

export type TestServer = Awaited<ReturnType<typeof startServer>>;

export async function startServer(options: Partial<ServerOptions> = {}) {
  const server = await createServer({
    apiPort: 0,
    controlPort: 0,
    clientOrigins: ['http://localhost:8080'],
    demoData: false,
    ...options,
  });
  /** Calls the control port. server/local-control/control-port.ts lists what it can do. */
  async function control<Result = unknown>(method: string, path: string, body?: object): Promise<Result> {
    const response = await fetch(server.controlUrl + path, {
      method,
      headers: { 'Content-Type': 'application/json', 'X-Local-Control': '1' },
      body: body && JSON.stringify(body),
    });
    if (!response.ok) throw new Error(`${method} ${path}: ${response.status} ${await response.text()}`);
    return (response.status === 204 ? undefined : await response.json()) as Result;
  }
  return {
    ...server,
    control,
    /** Returns the latest code mailed to this address. */
    async getMailedCode(email: string) {
      const code = server.core.mails.list({ to: email }).find((mail) => mail.code)?.code;
      if (!code) throw new Error(`no code was mailed to ${email}`);
      return code;
    },
  };
}
