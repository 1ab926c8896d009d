/**
 * Client for the server's control port, which replaces mailboxes and telephones:
 *
 *   const anna = await createUser(baseURL);        // a new account, ready to sign in
 *   await getMailedCode(baseURL, anna.email);
 */
import { expect } from '@playwright/test';
import { ports } from '../../server/ports.ts';

interface Person {
  userId: string;
  email: string;
  password: string;
  username: string;
  displayName: string;
}

/**
 * `npm start` has a setting for each port. Tests and the bench use three consecutive ones: for the page, the
 * API and this one.
 */
const getControlPort = (pagePort: number) => (pagePort === ports.web ? ports.control : pagePort + 2);

async function callControlPort<Result>(
  pageUrl: string | undefined,
  method: string,
  path: string,
  body?: object,
) {
  const url = new URL(path, pageUrl);
  url.port = String(getControlPort(Number(url.port)));
  const response = await fetch(url, {
    method,
    headers: { 'Content-Type': 'application/json', 'X-Local-Control': '1' },
    body: body && JSON.stringify(body),
  });
  if (!response.ok) throw new Error(`${method} ${path}: ${response.status} ${await response.text()}`);
  return (response.status === 204 ? undefined : await response.json()) as Result;
}

export const createUser = (
  pageUrl: string | undefined,
  profile: Partial<Person & { phone: string; birthday: string }> = {},
) => callControlPort<Person>(pageUrl, 'POST', '/accounts', profile);

/** Calls the API as a user, without a window. */
export async function callApiAs<Result>(
  pageUrl: string | undefined,
  username: string,
  method: string,
  path: string,
  body?: object,
): Promise<Result> {
  const response = await callControlPort<{ status: number; body: Result }>(pageUrl, 'POST', '/act', {
    as: username,
    method,
    path,
    body,
  });
  if (response.status >= 300) throw new Error(`${method} ${path}: ${response.status}`);
  return response.body;
}

/** Returns the mails to this address, newest first. */
async function listMails(pageUrl: string | undefined, email: string) {
  const path = `/mails?to=${encodeURIComponent(email)}`;
  return (await callControlPort<{ mails: { text: string; code?: string }[] }>(pageUrl, 'GET', path)).mails;
}

/** Returns the newest code in a user's mailbox. */
export async function getMailedCode(pageUrl: string | undefined, email: string): Promise<string> {
  const code = (await listMails(pageUrl, email)).find((mail) => mail.code)?.code;
  if (!code) throw new Error(`no code was mailed to ${email}`);
  return code;
}

/** Returns the password generated for an account that another user has registered. */
export async function getMailedPassword(pageUrl: string | undefined, email: string): Promise<string> {
  const password = (await listMails(pageUrl, email))
    .map(({ text }) => /пароль:\s+(\S+)/.exec(text)?.[1])
    .find(Boolean);
  if (!password) throw new Error(`no password was mailed to ${email}`);
  return password;
}

/** Simulates the call that verifies a phone number. */
export const simulateCallFrom = (pageUrl: string | undefined, phone: string) =>
  callControlPort(pageUrl, 'POST', '/phone-calls', { phone });

/**
 * Sends messages as a user, to another user or into a chat, without a window. Works only until a client has
 * created a key for the chat. Returns the ID of the last message.
 */
export async function sendMessagesAs(
  pageUrl: string | undefined,
  username: string,
  to: string,
  texts: string[],
  target: { threadId?: string; replyToMessageId?: string } = {},
) {
  let id = '';
  for (const text of texts) {
    const body = { as: username, to, text, ...target };
    id = (await callControlPort<{ message: { id: string } }>(pageUrl, 'POST', '/say', body)).message.id;
  }
  return id;
}

/** Sends an event to a user's windows like the server does, with any payload. */
export const sendEvent = (pageUrl: string | undefined, to: string, event: string, payload: object) =>
  // The server rejects events until a window is connected.
  expect(() => callControlPort(pageUrl, 'POST', '/events', { to, event, payload })).toPass();

/**
 * Moves the server's clock for all tests that run at the same time, so use a minute or two at most. Returns
 * the new time.
 */
export const moveClock = (pageUrl: string | undefined, advanceMs: number) =>
  callControlPort<{ now: string }>(pageUrl, 'POST', '/clock', { advanceMs });

/** Makes the server reject the next request to this path, as if it were overloaded. */
export const failNextRequest = (pageUrl: string | undefined, path: string) =>
  callControlPort(pageUrl, 'PATCH', '/switches', { failNext: { count: 1, status: 503, path } });

/** Closes a user's connections, like a lost network. Their windows reconnect automatically. */
export const disconnectUser = (pageUrl: string | undefined, username: string) =>
  callControlPort(pageUrl, 'POST', '/drop-connections', { username });
