/** Sends API requests on behalf of an account, through the regular router with all its checks. */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import type { Account } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { perServer } from '../core/memory.ts';
import { startSession } from '../core/tokens.ts';
import { messageStub } from './stub-text.ts';

const tokens = perServer(() => new Map<string, { token: string; from: number; until: number }>());

export interface ApiResponse {
  status: number;
  body: unknown;
}

export async function requestAs(
  core: Core,
  api: FastifyInstance,
  account: Account,
  method: string,
  path: string,
  body?: unknown,
): Promise<ApiResponse> {
  const send = () =>
    api.inject({
      method: method as 'GET',
      url: path,
      headers: { authorization: `Bearer ${getToken(core, account)}`, 'content-type': 'application/json' },
      ...(body === undefined ? {} : { payload: JSON.stringify(body) }),
    });
  let response = await send();
  if (response.statusCode === 401) {
    // The user has ended all other sessions.
    tokens(core).delete(account.id);
    response = await send();
  }
  return { status: response.statusCode, body: response.body ? response.json() : null };
}

function getToken(core: Core, account: Account) {
  const now = core.clock.now();
  const cachedToken = tokens(core).get(account.id);
  // The clock is moved back and forth while the demo data is written.
  if (cachedToken && now >= cachedToken.from && now < cachedToken.until) return cachedToken.token;
  const { accessToken } = startSession(core, account);
  const until = now + (core.switches.accessTokenSeconds * 1000) / 2;
  tokens(core).set(account.id, { token: accessToken, from: now, until });
  return accessToken;
}

export interface SayOptions {
  threadId?: string;
  replyToMessageId?: string;
  toFeed?: boolean;
  feedToContacts?: boolean;
  feedSpaceIds?: string[];
}

/** Sends a message in the format of chats without a key. A chat with a key rejects it with 409. */
export function say(
  core: Core,
  api: FastifyInstance,
  account: Account,
  chatId: string,
  text: string,
  options: SayOptions = {},
) {
  return requestAs(core, api, account, 'POST', `/conversations/${encodeURIComponent(chatId)}/messages`, {
    clientMessageId: randomUUID(),
    ciphertext: messageStub(chatId, text),
    cryptoFormat: 'STUB_V1',
    senderDeviceId: null,
    ...options,
  });
}
