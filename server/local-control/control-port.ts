/**
 * The control port: a mailbox, a phone, the clock and the switches of the local server, for developers and
 * tests. It weakens none of the API's checks. Only programs on this computer can reach it: there is no CORS,
 * other host names are rejected, and changes need a header that plain forms cannot send.
 */
import type { AddressInfo } from 'node:net';
import Fastify, { type FastifyInstance } from 'fastify';
import { corruptAttachment } from '../api/attachments-store.ts';
import { normalizePhone } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail, HttpError } from '../core/errors.ts';
import {
  type Fields,
  flag,
  integer,
  isRecord,
  optionalText,
  record,
  text,
  UUID_PATTERN,
} from '../core/input.ts';
import { startTyping, stopTyping, updateLastSeen, updatePresence } from '../core/presence.ts';
import { DEFAULT_SWITCHES, type Switches } from '../core/switches.ts';
import { type ApiResponse, requestAs, say } from '../demo/api-requests.ts';
import type { DemoPeople } from '../demo/demo-people.ts';
import { CONTROL_PAGE } from './control-page.ts';

export interface ControlOptions {
  core: Core;
  api: FastifyInstance;
  people: DemoPeople;
  port: number;
  /** Initial values of the switches. */
  switches: Switches;
  seedDemoData: () => Promise<void>;
}

export async function openControlPort(options: ControlOptions) {
  const { core, api, people } = options;
  const control = Fastify({ forceCloseConnections: true });
  control.removeContentTypeParser('application/json');
  control.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, body, done) => {
    try {
      done(null, body === '' ? {} : JSON.parse(String(body)));
    } catch {
      done(fail(400, 'the body is not JSON'));
    }
  });
  control.addHook('onRequest', async (request) => {
    if (!['localhost', '127.0.0.1'].includes(request.hostname)) throw fail(403, 'only for this computer');
    if (request.method !== 'GET' && request.headers['x-local-control'] !== '1') {
      throw fail(403, 'the header X-Local-Control: 1 is missing');
    }
  });
  control.setErrorHandler((error: Error & { statusCode?: number }, _request, reply) => {
    const status = error instanceof HttpError ? error.status : (error.statusCode ?? 500);
    if (status >= 500) console.error(error);
    return reply.code(status).send({ message: error.message });
  });

  const findPerson = (fields: Record<string, unknown>, name: string) => {
    const account = people.find(text(fields, name));
    if (!account) throw fail(404, `no such demo account: ${fields[name]}`);
    return account;
  };
  type Handler = (body: Fields, query: Fields, params: Fields) => unknown;
  const addRoute = (method: string, url: string, handler: Handler) => {
    control.route({
      method,
      url,
      handler: async (request, reply) => {
        const body = isRecord(request.body) ? request.body : {};
        const result = await handler(body, request.query as Fields, request.params as Fields);
        return result === undefined ? reply.code(204).send() : result;
      },
    });
  };

  control.get('/', (_request, reply) => reply.type('text/html; charset=utf-8').send(CONTROL_PAGE));

  addRoute('GET', '/mails', (_body, query) => ({
    mails: core.mails.list({
      to: optionalText(query, 'to') ?? undefined,
      after: optionalText(query, 'after') ?? undefined,
    }),
  }));
  addRoute('DELETE', '/mails', () => core.mails.clear());

  addRoute('GET', '/phone-calls', () => ({
    pending: core.phoneCalls.pending().map(({ phone, callPhone, expiresAt }) => ({
      phone,
      callPhone,
      expiresAt: new Date(expiresAt).toISOString(),
    })),
  }));
  addRoute('POST', '/phone-calls', (body) => ({
    ok: core.phoneCalls.receiveCall(normalizePhone(text(body, 'phone'))),
  }));

  addRoute('GET', '/accounts', () => ({ accounts: people.list() }));
  addRoute('POST', '/accounts', (body) => {
    const readOption = (name: string) => optionalText(body, name) ?? undefined;
    return people.create({
      username: readOption('username'),
      displayName: readOption('displayName'),
      email: readOption('email'),
      phone: readOption('phone'),
      birthday: readOption('birthday'),
    });
  });
  addRoute('POST', '/act', (body) => {
    const path = text(body, 'path', { pattern: /^\// });
    return requestAs(core, api, findPerson(body, 'as'), text(body, 'method').toUpperCase(), path, body.body);
  });

  addRoute('POST', '/say', async (body) => {
    const sender = findPerson(body, 'as');
    const to = text(body, 'to'); // a chat's id or a username
    let chatId = to;
    if (!UUID_PATTERN.test(to)) {
      const { id: userId } = findPerson(body, 'to');
      const response = unwrapResponse(
        await requestAs(core, api, sender, 'POST', '/conversations/direct', { userId }),
      );
      chatId = text(record(response, 'conversation'), 'id');
    }
    const threadId = optionalText(body, 'threadId') ?? undefined;
    const replyToMessageId = optionalText(body, 'replyToMessageId') ?? undefined;
    return unwrapResponse(
      await say(core, api, sender, chatId, text(body, 'text', { max: 1_000_000 }), {
        threadId,
        replyToMessageId,
      }),
    );
  });
  addRoute('POST', '/typing', (body) => {
    const setTyping = flag(body, 'isTyping') ? startTyping : stopTyping;
    setTyping(core, findPerson(body, 'as').id, text(body, 'conversationId'));
  });
  addRoute('POST', '/presence', (body) => {
    const { id } = findPerson(body, 'as');
    if (flag(body, 'online')) core.events.forcedOnline.add(id);
    else core.events.forcedOnline.delete(id);
    updateLastSeen(core, id);
    updatePresence(core, id);
  });
  addRoute('POST', '/events', (body) => {
    const { id, username } = findPerson(body, 'to');
    const isConnected = [...core.events.connections].some(({ userId }) => userId === id);
    if (!isConnected) throw fail(409, `${username} is not connected`);
    core.events.sendToAccount(id, text(body, 'event'), record(body, 'payload'));
  });
  addRoute('POST', '/drop-connections', (body) => {
    const username = optionalText(body, 'username')?.toLowerCase();
    for (const connection of [...core.events.connections]) {
      if (!username || connection.username.toLowerCase() === username) connection.drop();
    }
  });

  addRoute('POST', '/attachments/:id/damage', (body, _query, params) =>
    corruptAttachment(core, text(params, 'id'), integer(body, 'offset')),
  );

  addRoute('POST', '/clock', (body) => {
    if (body.reset === true) core.clock.reset();
    else core.clock.advance(integer(body, 'advanceMs'));
    return { now: core.clock.iso() };
  });
  addRoute('GET', '/switches', () => core.switches);
  addRoute('PATCH', '/switches', (body) => {
    checkSwitches(body);
    return Object.assign(core.switches, body);
  });
  addRoute('POST', '/reset', async (body) => {
    const data = text(body, 'data', { pattern: /^(demo|empty)$/ });
    for (const connection of [...core.events.connections]) connection.close();
    core.events.forcedOnline.clear();
    core.db.clear();
    core.files.clear();
    core.memory.clear();
    core.mails.clear();
    core.phoneCalls.clear();
    core.clock.reset();
    people.clearPasswords();
    Object.assign(core.switches, structuredClone(options.switches));
    if (data === 'demo') await options.seedDemoData();
  });

  addRoute('GET', '/log', (_body, query) => ({
    requests: core.log.list({
      after: integer(query, 'after', { defaultValue: 0 }),
      pathPrefix: optionalText(query, 'path') ?? '',
    }),
  }));
  addRoute('DELETE', '/log', () => core.log.clear());

  await control.listen({ port: options.port, host: '127.0.0.1' });
  return {
    url: `http://localhost:${(control.server.address() as AddressInfo).port}`,
    close: () => control.close(),
  };
}

/** Passes on errors from the API. */
function unwrapResponse({ status, body }: ApiResponse) {
  const content = isRecord(body) ? body : {};
  if (status >= 300) throw fail(status, String(content.message));
  return content;
}

/** A value must have the type of the default. Switches that default to null take an object or null. */
function checkSwitches(body: Record<string, unknown>) {
  for (const [name, value] of Object.entries(body)) {
    if (!Object.hasOwn(DEFAULT_SWITCHES, name)) throw fail(400, `no such switch: ${name}`);
    const defaultValue = DEFAULT_SWITCHES[name as keyof Switches];
    const isValid =
      defaultValue === null
        ? value === null || isRecord(value)
        : typeof value === typeof defaultValue && Array.isArray(value) === Array.isArray(defaultValue);
    if (!isValid) throw fail(400, `wrong value for ${name}`);
  }
}
