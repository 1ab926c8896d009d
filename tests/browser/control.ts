/**
 * Client for the server's control port, which replaces mailboxes and telephones:
 *
 *   const anna = await newPerson(baseURL);        // a new account, ready to sign in
 *   await mailedCode(baseURL, anna.email);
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

/** `npm start` has separate ports. Tests and the bench use three in a row: the page, the API and this one. */
const portBeside = (page: number) => (page === ports.web ? ports.control : page + 2);

async function control<Answer>(pageUrl: string | undefined, method: string, path: string, body?: object) {
  const url = new URL(path, pageUrl);
  url.port = String(portBeside(Number(url.port)));
  const answer = await fetch(url, {
    method,
    headers: { 'Content-Type': 'application/json', 'X-Local-Control': '1' },
    body: body && JSON.stringify(body),
  });
  if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${await answer.text()}`);
  return (answer.status === 204 ? undefined : await answer.json()) as Answer;
}

export const newPerson = (
  pageUrl: string | undefined,
  wishes: Partial<Person & { phone: string; birthday: string }> = {},
) => control<Person>(pageUrl, 'POST', '/accounts', wishes);

/** Calls the API as a user, without a window. */
export async function act<Answer>(
  pageUrl: string | undefined,
  as: string,
  method: string,
  path: string,
  body?: object,
): Promise<Answer> {
  const answer = await control<{ status: number; body: Answer }>(pageUrl, 'POST', '/act', {
    as,
    method,
    path,
    body,
  });
  if (answer.status >= 300) throw new Error(`${method} ${path}: ${answer.status}`);
  return answer.body;
}

/** Newest first. */
async function mailsTo(pageUrl: string | undefined, email: string) {
  const path = `/mails?to=${encodeURIComponent(email)}`;
  return (await control<{ mails: { text: string; code?: string }[] }>(pageUrl, 'GET', path)).mails;
}

/** Returns the newest code in a user's mailbox. */
export async function mailedCode(pageUrl: string | undefined, email: string): Promise<string> {
  const code = (await mailsTo(pageUrl, email)).find((mail) => mail.code)?.code;
  if (!code) throw new Error(`no code was mailed to ${email}`);
  return code;
}

/** Returns the password generated for an account that another user has registered. */
export async function mailedPassword(pageUrl: string | undefined, email: string): Promise<string> {
  const found = (await mailsTo(pageUrl, email))
    .map(({ text }) => /пароль:\s+(\S+)/.exec(text)?.[1])
    .find(Boolean);
  if (!found) throw new Error(`no password was mailed to ${email}`);
  return found;
}

/** Simulates the call that verifies a phone number. */
export const callFrom = (pageUrl: string | undefined, phone: string) =>
  control(pageUrl, 'POST', '/phone-calls', { phone });

/**
 * Sends messages as a user, to another user or into a chat, without a window. Works only until a client has
 * created a key for the chat. Returns the ID of the last message.
 */
export async function say(
  pageUrl: string | undefined,
  as: string,
  to: string,
  texts: string[],
  place: { threadId?: string; replyToMessageId?: string } = {},
) {
  let id = '';
  for (const text of texts) {
    const body = { as, to, text, ...place };
    id = (await control<{ message: { id: string } }>(pageUrl, 'POST', '/say', body)).message.id;
  }
  return id;
}

/** Sends an event to a user's windows like the server does, with any payload. */
export const sendEvent = (pageUrl: string | undefined, to: string, event: string, payload: object) =>
  expect(() => control(pageUrl, 'POST', '/events', { to, event, payload })).toPass(); // rejected until a window is connected

/**
 * Moves the server's clock for all tests that run at the same time, so use a minute or two at most. Returns
 * the new time.
 */
export const moveClock = (pageUrl: string | undefined, advanceMs: number) =>
  control<{ now: string }>(pageUrl, 'POST', '/clock', { advanceMs });

/** Makes the server reject the next request to this path, as if it were overloaded. */
export const failNextRequest = (pageUrl: string | undefined, path: string) =>
  control(pageUrl, 'PATCH', '/switches', { failNext: { count: 1, status: 503, path } });

/** Closes a user's connections, like a lost network. Their windows reconnect automatically. */
export const disconnectUser = (pageUrl: string | undefined, username: string) =>
  control(pageUrl, 'POST', '/drop-connections', { username });
