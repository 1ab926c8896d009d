/**
 * A user who talks to the server directly, for tests of the server itself:
 *
 *   const anna = await signIn(server);                          // a new user with a registered device
 *   const { status, body } = await anna.call('GET', '/contacts');
 *   await anna.connect();
 *   const payload = await anna.nextEvent('message.new');        // the first one that was not returned yet
 */
import { generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { io, type Socket } from 'socket.io-client';
import type { Person } from '../../server/demo/demo-people.ts';
import type { TestServer } from './server.ts';
import { WAIT_TIMEOUT_MS } from './time-limit.mts';

// Tests read responses field by field: a type for each would repeat the client's.
// biome-ignore lint/suspicious/noExplicitAny: see above
type Json = any;
export interface ApiResponse {
  status: number;
  body: Json;
}

export async function request(
  server: Pick<TestServer, 'url'>,
  method: string,
  path: string,
  body?: unknown,
  token?: string,
): Promise<ApiResponse> {
  const response = await fetch(server.url + path, {
    method,
    headers: { 'Content-Type': 'application/json', ...(token ? { Authorization: `Bearer ${token}` } : {}) },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  const text = await response.text();
  return { status: response.status, body: text ? JSON.parse(text) : null };
}

/** Precedes the key itself in the format `spki`. */
const ED25519_HEADER_BYTES = 12;

/** Creates the keys that a device publishes when it registers. */
export function newDeviceKeys() {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  const signedPrekey = randomBytes(32);
  return {
    identityPublicKey: randomBytes(32).toString('base64'),
    signingPublicKey: publicKey
      .export({ format: 'der', type: 'spki' })
      .subarray(ED25519_HEADER_BYTES)
      .toString('base64'),
    signedPrekeyPublic: signedPrekey.toString('base64'),
    signedPrekeySignature: sign(null, signedPrekey, privateKey).toString('base64'),
  };
}

export type ApiUser = Awaited<ReturnType<typeof signIn>>;

/** Sends a request like "GET /contacts" and returns the response body. An error status fails the test. */
export async function callApi(user: ApiUser, endpoint: string, body?: object): Promise<Json> {
  const [method, path] = endpoint.split(' ');
  const response = await user.call(method!, path!, body);
  if (response.status >= 300) throw new Error(`${endpoint}: ${response.status} ${response.body?.message}`);
  return response.body;
}

export async function signIn(server: TestServer, person?: Person, { device = true } = {}) {
  const account = person ?? (await server.createAccount());
  const login = await request(server, 'POST', '/auth/login', {
    email: account.email,
    password: account.password,
  });
  if (login.status !== 200) throw new Error(`sign-in failed: ${login.status} ${JSON.stringify(login.body)}`);
  let { accessToken, refreshToken } = login.body;
  let deviceId = '';
  let socket: Socket | undefined;
  const received: { event: string; payload: Json }[] = [];

  const user = {
    ...account,
    id: account.userId,
    get token(): string {
      return accessToken;
    },
    get deviceId() {
      return deviceId;
    },
    received,
    call: (method: string, path: string, body?: unknown) => request(server, method, path, body, accessToken),
    async refresh() {
      const response = await request(server, 'POST', '/auth/refresh', {
        refreshToken,
        deviceId: deviceId || undefined,
      });
      if (response.status === 200) ({ accessToken, refreshToken } = response.body);
      return response;
    },
    async registerDevice(keys = newDeviceKeys()) {
      const body = { ...keys, name: 'Test', platform: 'web', capabilities: ['e2e_v2'] };
      const response = await user.call('POST', '/devices/register', body);
      if (response.status !== 200)
        throw new Error(`registering: ${response.status} ${response.body.message}`);
      deviceId = response.body.device.id;
      const prekeys = Array.from({ length: 10 }, () => ({ publicKey: randomBytes(32).toString('base64') }));
      await user.call('POST', '/devices/prekeys', { deviceId, prekeys });
      await user.refresh();
    },
    async connect(auth: object = {}) {
      const newSocket = io(server.url, {
        path: '/ws',
        transports: ['websocket'],
        reconnection: false,
        forceNew: true,
        auth: { token: accessToken, deviceId, ...auth },
      });
      socket = newSocket;
      newSocket.onAny((event: string, payload: Json) => received.push({ event, payload }));
      await new Promise<void>((resolve, reject) => {
        newSocket.once('connect', resolve);
        newSocket.once('connect_error', reject);
      });
      return newSocket;
    },
    disconnect: () => socket?.disconnect(),
    /** Removes and returns the first received event with this name, or waits for one. */
    async nextEvent(name: string): Promise<Json> {
      const deadline = Date.now() + WAIT_TIMEOUT_MS;
      for (;;) {
        const index = received.findIndex(({ event }) => event === name);
        if (index >= 0) return received.splice(index, 1)[0]!.payload;
        if (Date.now() > deadline) {
          throw new Error(
            `${name} did not arrive, only: ${received.map(({ event }) => event).join(', ') || 'nothing'}`,
          );
        }
        await new Promise((resolve) => setTimeout(resolve, 5));
      }
    },
  };
  if (device) await user.registerDevice();
  return user;
}
