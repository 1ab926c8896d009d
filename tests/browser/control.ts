/**
 * The server's control port, which stands in for mailboxes and telephones:
 *
 *   const anna = await newPerson(baseURL);        // an account of its own, ready to sign in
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

/** `npm start` has ports of its own. Tests and the bench have three in a row: the page, the API and this one. */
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

/** Somebody asks the API without a window of his own. */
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

/** The newest mail first. */
async function mailsTo(pageUrl: string | undefined, email: string) {
  const path = `/mails?to=${encodeURIComponent(email)}`;
  return (await control<{ mails: { text: string; code?: string }[] }>(pageUrl, 'GET', path)).mails;
}

/** The newest code in somebody's mailbox. */
export async function mailedCode(pageUrl: string | undefined, email: string): Promise<string> {
  const code = (await mailsTo(pageUrl, email)).find((mail) => mail.code)?.code;
  if (!code) throw new Error(`no code was mailed to ${email}`);
  return code;
}

/** The one that was made up for an account which somebody else has registered. */
export async function mailedPassword(pageUrl: string | undefined, email: string): Promise<string> {
  const found = (await mailsTo(pageUrl, email))
    .map(({ text }) => /пароль:\s+(\S+)/.exec(text)?.[1])
    .find(Boolean);
  if (!found) throw new Error(`no password was mailed to ${email}`);
  return found;
}

/** The call that proves whose number it is. */
export const callFrom = (pageUrl: string | undefined, phone: string) =>
  control(pageUrl, 'POST', '/phone-calls', { phone });

/**
 * Somebody writes to another person, or into a chat, without a window of his own, as long as nobody has made a key for
 * it. Answers the id of the last message.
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

/** Sends somebody's windows an event as the server does, whatever stands in it. */
export const sendEvent = (pageUrl: string | undefined, to: string, event: string, payload: object) =>
  expect(() => control(pageUrl, 'POST', '/events', { to, event, payload })).toPass(); // refused until a window hears it

/** For everybody: other tests run beside this one, so a minute or two at most. Answers what it shows then. */
export const moveClock = (pageUrl: string | undefined, advanceMs: number) =>
  control<{ now: string }>(pageUrl, 'POST', '/clock', { advanceMs });

/** The server refuses the next request to such a path, as if it were busy. */
export const refuseNext = (pageUrl: string | undefined, path: string) =>
  control(pageUrl, 'PATCH', '/switches', { failNext: { count: 1, status: 503, path } });

/** As a lost network does: the windows of that person come back by themselves. */
export const dropChannel = (pageUrl: string | undefined, username: string) =>
  control(pageUrl, 'POST', '/drop-connections', { username });
