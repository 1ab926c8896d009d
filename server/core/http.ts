/** The HTTP API: tokens, limits, errors, switches and the request log around the route handlers. */
import { promisify } from 'node:util';
import { constants, gzip } from 'node:zlib';
import cors from '@fastify/cors';
import Fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import type { Core } from './core.ts';
import { fail, HttpError } from './errors.ts';
import { isRecord } from './input.ts';
import { perServer } from './memory.ts';
import { type Context, FileResponse, type Route } from './routes.ts';
import { authenticate } from './tokens.ts';

const BODY_LIMIT = 100 * 1024;
const LARGE_BODY_LIMIT = 20 * 1024 * 1024;
/** Minimum length for compression. The first chat list arrives 2 s sooner on a slow connection. */
const MIN_COMPRESSED_LENGTH = 1000;

declare module 'fastify' {
  interface FastifyRequest {
    /** Owner of the request's token, for the log. */
    requester: { username: string; deviceId: string | null } | null;
    shouldDropResponse: boolean;
  }
}

export async function createApi(core: Core, routes: Route[], clientOrigins: string[]) {
  const api = Fastify({
    bodyLimit: BODY_LIMIT,
    forceCloseConnections: true,
    routerOptions: {
      maxParamLength: 1000,
      // The last value of a repeated parameter counts: handlers get strings, never arrays.
      querystringParser: (text) => Object.fromEntries(new URLSearchParams(text)),
    },
  });
  api.decorateRequest('requester', null);
  api.decorateRequest('shouldDropResponse', false);

  // Clients send the JSON content type with every request, even without a body.
  api.removeContentTypeParser(['application/json', 'text/plain']);
  api.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, body, done) => {
    if (body === '') return done(null, undefined);
    try {
      done(null, JSON.parse(String(body)));
    } catch {
      done(fail(400, 'the body is not JSON'));
    }
  });

  api.addHook('onRequest', async (_request, reply) => {
    // Gives clients the server's time, and how long they may retry after a lost response.
    reply.header('date', new Date(core.clock.now()).toUTCString());
    reply.header('x-answers-kept', RESPONSE_CACHE_MS / 1000);
    reply.header('cache-control', 'no-store');
    reply.header('x-content-type-options', 'nosniff');
  });
  await api.register(cors, {
    origin: clientOrigins,
    methods: ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'],
    allowedHeaders: ['Authorization', 'Content-Type', 'X-App-Version', 'Range', 'Content-Range'],
    exposedHeaders: [
      'Date',
      'X-Answers-Kept',
      'Upload-Offset',
      'Content-Range',
      'Content-Length',
      'Accept-Ranges',
    ],
    maxAge: 600,
  });
  api.addHook('onRequest', (request) => applySwitches(core, request));

  api.setNotFoundHandler((request) => {
    throw fail(404, `Cannot ${request.method} ${getPath(request)}`);
  });
  api.setErrorHandler((error: Error & { statusCode?: number }, _request, reply) => {
    if (error instanceof HttpError) return reply.code(error.status).send(errorBody(error));
    if (error.statusCode && error.statusCode < 500) {
      return reply.code(error.statusCode).send({ message: error.message });
    }
    console.error(error);
    return reply.code(500).send({ message: 'internal error' });
  });
  api.addHook('onSend', async (request, reply, payload) => {
    if (request.shouldDropResponse) {
      reply.hijack();
      request.raw.socket.destroy();
    }
    if (typeof payload !== 'string' || payload.length < MIN_COMPRESSED_LENGTH) return payload;
    if (!request.headers['accept-encoding']?.includes('gzip')) return payload;
    reply.header('content-encoding', 'gzip');
    return promisify(gzip)(payload, { level: constants.Z_BEST_SPEED });
  });
  api.addHook('onResponse', async (request, reply) => logRequest(core, request, reply));

  const { json = [], plain = [] } = Object.groupBy(routes, ({ isPlain }) => (isPlain ? 'plain' : 'json'));
  addRoutes(core, api, json);
  await api.register(async (scope) => {
    // The handler reads the body itself, whatever its content type.
    scope.addHook('onRequest', async ({ headers }) => {
      delete headers['content-type'];
    });
    scope.addContentTypeParser('*', (_request, _body, done) => done(null));
    const config = { cors: { origin: '*' } };
    addRoutes(core, scope, plain, config);
    for (const path of new Set(plain.map((route) => route.path))) {
      scope.options(path, { config }, async () => {});
    }
  });
  return api;
}

function addRoutes(core: Core, api: FastifyInstance, routes: Route[], config = {}) {
  for (const route of routes) {
    api.route({
      method: route.method,
      url: route.path,
      config,
      exposeHeadRoute: !route.isPlain, // a HEAD request would read the whole file
      ...(route.isLarge && {
        bodyLimit: LARGE_BODY_LIMIT,
        // Without an account no one can make the server read this much.
        onRequest: async (request) => void authenticateRequest(core, request),
      }),
      handler: (request, reply) => handleRequest(core, route, request, reply),
    });
  }
}

function authenticateRequest(core: Core, { headers }: FastifyRequest) {
  const token = headers.authorization?.match(/^Bearer (\S+)$/)?.[1];
  if (!token) throw fail(401, 'access token missing');
  return authenticate(core, token);
}

async function handleRequest(core: Core, route: Route, request: FastifyRequest, reply: FastifyReply) {
  const context = {
    core,
    params: request.params,
    query: request.query,
    body: readBody(request),
    ip: request.ip,
  } as Context;
  if (route.isPlain) Object.assign(context, { headers: request.headers, content: request.raw });
  if (!route.noToken) {
    const { account, session } = authenticateRequest(core, request);
    Object.assign(context, { account, sessionId: session.id, deviceId: session.deviceId });
    const { id } = request.params as { id?: string };
    // For this device, the spaces it hides and their chats do not exist.
    if (id && session.deviceId && core.directory.isHiddenOn(session.deviceId, id)) {
      throw fail(404, 'not found');
    }
    request.requester = { username: account.username, deviceId: session.deviceId };
  }
  const { result, release, discard } = core.events.hold(() =>
    runHandlerOnce(route, getPath(request), context),
  );
  let response: object | undefined;
  try {
    response = await result;
  } catch (error) {
    discard();
    // Drains the body: a client that is still sending would not read the response.
    request.raw.resume();
    throw error;
  }
  reply.raw.once('finish', release);
  reply.raw.once('close', release); // the client disconnected without its response
  if (reply.raw.destroyed) release(); // or had already disconnected
  if (response === undefined) return reply.code(204).send();
  if (response instanceof FileResponse) {
    return reply.code(response.status).headers(response.headers).type(response.type).send(response.content);
  }
  return reply.send(response);
}

/** How long a client may retry after a lost response. */
const RESPONSE_CACHE_MS = 10 * 60_000;
/** Total length of all cached responses, in characters. */
const MAX_CACHED_LENGTH = 50_000_000;
/** Counted for every response, because short ones take memory too. */
const RESPONSE_OVERHEAD = 5000;

interface CachedResponse {
  owner: string;
  value: Promise<object | undefined>;
  length: number;
  expiresAt: number;
}
const cachedResponses = perServer(() => new Map<string, CachedResponse>());

/** Runs the handler once for all requests with the same `once` value, even if they overlap. */
function runHandlerOnce(route: Route, path: string, context: Context): Promise<object | undefined> {
  const runHandler = async () => route.handler(context);
  const { core, account, ip, query } = context;
  if (!query.once || route.method === 'GET' || route.isPlain) return runHandler();
  const responses = cachedResponses(core);
  const owner = account?.id ?? ip;
  const key = `${owner} ${route.method} ${path} ${query.once}`;
  const cachedResponse = responses.get(key);
  if (cachedResponse) return cachedResponse.value;
  const response = {
    owner,
    value: runHandler(),
    length: RESPONSE_OVERHEAD,
    expiresAt: Date.now() + RESPONSE_CACHE_MS,
  };
  responses.set(key, response);
  response.value
    .then((value) => {
      response.length += JSON.stringify(value)?.length ?? 0;
      evictResponses(responses);
    })
    .catch(() => responses.delete(key));
  return response.value;
}

/** Removes expired responses, then the oldest of the user who takes up the most memory. */
function evictResponses(responses: Map<string, CachedResponse>) {
  const lengthByOwner = new Map<string, number>();
  let total = 0;
  for (const [name, { owner, length, expiresAt }] of responses) {
    if (expiresAt <= Date.now()) {
      responses.delete(name);
      continue;
    }
    lengthByOwner.set(owner, (lengthByOwner.get(owner) ?? 0) + length);
    total += length;
  }
  const largestLength = Math.max(...lengthByOwner.values());
  for (const [name, { owner, length }] of responses) {
    if (total <= MAX_CACHED_LENGTH) return;
    if (lengthByOwner.get(owner) !== largestLength) continue;
    responses.delete(name);
    total -= length;
  }
}

function readBody(request: FastifyRequest) {
  const body = request.body ?? {};
  if (!isRecord(body)) throw fail(400, 'the body must be an object');
  return body;
}

function errorBody(error: HttpError) {
  return { message: error.message, ...error.details };
}

async function applySwitches(core: Core, request: FastifyRequest) {
  const { switches } = core;
  const path = getPath(request);
  if (switches.delayMs > 0 && path.startsWith(switches.delayPath)) {
    await new Promise((resolve) => setTimeout(resolve, switches.delayMs));
  }
  if (switches.updateRequired) {
    throw fail(426, 'update required', { errorCode: 'APP_UPDATE_REQUIRED', ...switches.updateRequired });
  }
  if (switches.missing.some((missing) => path === missing || path.startsWith(`${missing}/`))) {
    throw fail(404, `Cannot ${request.method} ${path}`);
  }
  const failure = switches.failNext;
  if (!failure || failure.count <= 0) return;
  if (failure.method && failure.method.toUpperCase() !== request.method) return;
  if (failure.path && !path.startsWith(failure.path)) return;
  failure.count -= 1;
  if (failure.count === 0) switches.failNext = null;
  if (failure.status === 'drop') {
    request.shouldDropResponse = true;
    return;
  }
  throw fail(failure.status, 'simulated failure', isRecord(failure.body) ? failure.body : {});
}

function getPath(request: FastifyRequest) {
  return request.url.split('?', 1)[0] ?? '';
}

/** The URL of an invite link or image is all it takes to open it, so the log gets only the route pattern. */
function getLoggedPath(request: FastifyRequest) {
  const pattern = request.routeOptions.url ?? '';
  return /:(token|key)$|:token\//.test(pattern) ? pattern : getPath(request);
}

function logRequest(core: Core, request: FastifyRequest, reply: FastifyReply) {
  core.log.add({
    at: core.clock.iso(),
    method: request.method,
    path: getLoggedPath(request),
    queryNames: Object.keys(request.query ?? {}),
    account: request.requester?.username ?? null,
    deviceId: request.requester?.deviceId ?? null,
    status: request.shouldDropResponse ? null : reply.statusCode,
    durationMs: reply.elapsedTime,
    requestBytes: Number(request.headers['content-length'] ?? 0),
    answerBytes: Number(reply.getHeader('content-length') ?? 0),
  });
}
