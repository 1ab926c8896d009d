/**
 * Measures how fast the local server responds to 50 connected users in a chat with 100,000 messages.
 *
 *   npx node bench/server-load.ts   prints the slowest response per request; exits with 1 above 50 ms
 */
import { randomUUID } from 'node:crypto';
import { signIn } from '../tests/helpers/api-user.ts';
import { startServer } from '../tests/helpers/server.ts';

const USERS = 50;
const MESSAGES = 100_000;
const ROUNDS = 20;
const LIMIT_MS = 50;

const server = await startServer();
const users = await Promise.all(Array.from({ length: USERS }, () => signIn(server)));
const owner = users[0]!;
const group = await owner.call('POST', '/conversations/group', {
  memberIds: users.slice(1).map(({ id }) => id),
});
const chatId: string = group.body.conversation.id;
for (const { id } of users.slice(1)) {
  await owner.call('PATCH', `/conversations/${chatId}/members/${id}/role`, { role: 'ADMIN' });
}

const { db, clock } = server.core;
db.transaction(() => {
  for (let index = 0; index < MESSAGES; index += 1) {
    const { lastInsertRowid } = db.run(
      `INSERT INTO messages (id, conversationId, prevSequence, senderId, clientMessageId, contentKind, cryptoFormat,
         ciphertext, createdAt) VALUES (?, ?, ?, ?, ?, 'STANDARD', 'STUB_V1', ?, ?)`,
      randomUUID(),
      chatId,
      index === 0 ? null : index,
      users[index % USERS]!.id,
      randomUUID(),
      'x'.repeat(300),
      clock.iso(),
    );
    if (index === MESSAGES - 1) {
      db.run('UPDATE conversations SET lastSequence = ? WHERE id = ?', lastInsertRowid, chatId);
    }
  }
});
await Promise.all(users.map((user) => user.connect()));

const requests: [method: string, path: string, body?: () => object][] = [
  ['GET', `/conversations/${chatId}/messages?limit=40`],
  ['GET', `/conversations/${chatId}/messages?limit=100&beforeSequence=50000`],
  ['GET', `/conversations/${chatId}/messages/changes`],
  ['GET', `/conversations/${chatId}/read-cursors`],
  ['GET', `/conversations/${chatId}`],
  ['GET', '/conversations?includeSystem=true'],
  ['GET', '/inbox/delta?since=0&include=last'],
  ['GET', '/me/unread-counts'],
  ['GET', '/contacts'],
  [
    'POST',
    `/conversations/${chatId}/messages`,
    () => ({ clientMessageId: randomUUID(), ciphertext: 'x', cryptoFormat: 'STUB_V1', senderDeviceId: null }),
  ],
  ['POST', `/conversations/${chatId}/read`, () => ({ sequence: MESSAGES / 2 })],
  ['PATCH', `/conversations/${chatId}/auto-delete`, () => ({ seconds: 86_400, applyToHistory: true })],
];

let isTooSlow = false;
for (const [method, path, body] of requests) {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const user = users[round % USERS]!;
    const start = performance.now();
    const { status } = await user.call(method, path, body?.());
    times.push(performance.now() - start);
    if (status >= 300) throw new Error(`${method} ${path}: ${status}`);
  }
  times.sort((left, right) => left - right);
  const slowest = times.at(-1)!;
  isTooSlow ||= slowest > LIMIT_MS;
  const name = `${method} ${path.replace(chatId, '{id}')}`.padEnd(72);
  process.stdout.write(
    `${name} median ${times[ROUNDS / 2]!.toFixed(1)} ms, slowest ${slowest.toFixed(1)} ms\n`,
  );
}
for (const user of users) user.disconnect();
await server.close();
process.exit(isTooSlow ? 1 : 0);
