/**
 * How a module defines its endpoints:
 *
 *   export const contactRoutes = defineRoutes((api) => {
 *     api.get('/contacts', ({ core, account }) => ({ contacts: listContacts(core, account.id) }));
 *     api.delete('/contacts/:userId', ({ core, account, params }) => { … });          // no result → 204
 *     api.post('/auth/prelogin', ({ body }) => …, { noToken: true });
 *     api.large.patch('/users/me', ({ core, account, body }) => …);   // accepts bodies over 100 KB
 *   });
 *
 * The routes are then listed in api/index.ts. An object is sent as JSON, undefined as 204; errors are
 * thrown: `throw fail(404, 'no such contact')`. Path segments arrive decoded, and fixed paths take precedence
 * over those with an id. `body` is an object (empty without a body); read it with input.ts. Events sent while
 * a request is handled follow its response, and are dropped if it fails. A client that retries after a lost
 * response gets the first response again, without another call of the handler.
 *
 * Files use plain routes: `api.put('/storage/:key', ({ content }) => …, { isPlain: true })`. Any origin may
 * use them, without a token. The body, of any type and length, arrives as the stream `content`.
 */
import type { IncomingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import type { Account } from './accounts.ts';
import type { Core } from './core.ts';
import type { Fields } from './input.ts';

type ParameterNames<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParameterNames<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;

/** `account`, `sessionId` and `deviceId` come from the access token. */
export interface Context<Path extends string = string> extends PublicContext<Path> {
  account: Account;
  sessionId: string;
  /** null until the session has registered a device. */
  deviceId: string | null;
}

/** Context of endpoints that need no token. */
export interface PublicContext<Path extends string = string> {
  core: Core;
  params: Record<ParameterNames<Path>, string>;
  query: Record<string, string | undefined>;
  body: Fields;
  /** Remote address of the connection. */
  ip: string;
}

export interface PlainContext<Path extends string = string> extends PublicContext<Path> {
  headers: IncomingHttpHeaders;
  content: Readable;
}

/** A response that is not JSON: `return new FileResponse('image/jpeg', bytes)`. */
export class FileResponse {
  readonly type: string;
  readonly content: Uint8Array | string | Readable;
  readonly status: number;
  readonly headers: Record<string, string | number>;

  constructor(
    type: string,
    content: Uint8Array | string | Readable,
    { status = 200, headers = {} }: { status?: number; headers?: Record<string, string | number> } = {},
  ) {
    this.type = type;
    this.content = content;
    this.status = status;
    this.headers = headers;
  }
}

type RouteResult = object | undefined;
type Handler<C> = (context: C) => RouteResult | Promise<RouteResult>;

export interface Route {
  method: 'GET' | 'HEAD' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  path: string;
  noToken: boolean;
  isPlain: boolean;
  /** For endpoints that receive images, long texts or many keys. The body is read only with a valid token. */
  isLarge: boolean;
  handler: Handler<Context>;
}

type RegisterWithToken = <Path extends string>(path: Path, handler: Handler<Context<Path>>) => void;

interface Register extends RegisterWithToken {
  <Path extends string>(path: Path, handler: Handler<PublicContext<Path>>, options: { noToken: true }): void;
  <Path extends string>(path: Path, handler: Handler<PlainContext<Path>>, options: { isPlain: true }): void;
}

export interface Api {
  get: Register;
  head: Register;
  post: Register;
  put: Register;
  patch: Register;
  delete: Register;
  large: Record<'post' | 'put' | 'patch', RegisterWithToken>;
}

export function defineRoutes(describe: (api: Api) => void): Route[] {
  const routes: Route[] = [];
  const register = (method: Route['method'], { isLarge = false } = {}): Register => {
    return (path: string, handler: unknown, options: { isPlain?: true; noToken?: true } = {}) => {
      const { isPlain = false, noToken = isPlain } = options;
      routes.push({ method, path, noToken, isPlain, isLarge, handler: handler as Handler<Context> });
    };
  };
  describe({
    get: register('GET'),
    head: register('HEAD'),
    post: register('POST'),
    put: register('PUT'),
    patch: register('PATCH'),
    delete: register('DELETE'),
    large: {
      post: register('POST', { isLarge: true }),
      put: register('PUT', { isLarge: true }),
      patch: register('PATCH', { isLarge: true }),
    },
  });
  return routes;
}
