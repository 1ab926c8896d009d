import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { attachmentsKind } from '@/model/contents/attachments';
import { signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { readMessageStub } from '../demo/stub-text.ts';

let server: TestServer;
beforeAll(async () => {
  server = await startServer({ demoData: true });
});
afterAll(() => server.close());

/** Requests that every client sends in its first seconds. */
const FIRST_REQUESTS = `GET /contacts
GET /spaces
GET /calls
GET /me/unread-counts
GET /blocks
GET /users/me/hidden-chats
POST /spaces/visibility/lock
GET /scheduled-messages/summary
GET /app-feedback/status
GET /inbox/delta
GET /conversations?includeSystem=true
GET /conversations?archived=true
GET /conversations?secret=true
GET /inbox/delta?since=0&include=last
GET /devices/me/prekeys/status?deviceId=DEVICE
GET /devices/account-key?deviceId=DEVICE
GET /account-keys/archive
GET /account-keys/chat-keys
GET /users/me/privacy
GET /parental/me
GET /devices/me/sessions`.split('\n');

test('a new account and a full one both get a response to every initial request', async () => {
  const marina = server.people.list()[0]!;
  for (const user of [await signIn(server), await signIn(server, marina)]) {
    for (const line of FIRST_REQUESTS) {
      const [method, path] = line.replace('DEVICE', user.deviceId).split(' ');
      expect([line, (await user.call(method!, path!)).status]).toEqual([line, 200]);
    }
    const { conversation } = (await user.call('GET', '/conversations/saved')).body;
    for (const part of ['', '/messages', '/read-cursors', '/messages/changes', '/e2e', '/reactions/unseen']) {
      const path = `/conversations/${conversation.id}${part}`;
      expect([part, (await user.call('GET', path)).status]).toEqual([part, 200]);
    }
  }
});

test('files sent by the demo users can be downloaded and decrypted', async () => {
  const marina = await signIn(server, server.people.list()[0]!);
  const { conversations } = (await marina.call('GET', '/conversations')).body;
  const lists = conversations.map(({ id }: { id: string }) => `/conversations/${id}/messages`);
  const kinds = [];
  for (const list of [...lists, '/feed']) {
    const { messages } = (await marina.call('GET', `${list}?limit=100`)).body;
    for (const { conversationId, ciphertext } of messages) {
      const files = attachmentsKind.parse(readMessageStub(conversationId, ciphertext) ?? '')?.value ?? [];
      for (const { attachmentId, keyB64, name, plainSize, kind } of files) {
        const { url } = (await marina.call('GET', `/attachments/${attachmentId}/download-url`)).body;
        const record = Buffer.from(await (await fetch(url)).arrayBuffer());
        const key = Buffer.from(keyB64, 'base64');
        // The record starts with its length in 4 bytes.
        const [nonce, encrypted] = [record.subarray(4, 28), record.subarray(28)];
        const plain = xchacha20poly1305(key, nonce).decrypt(encrypted);
        expect([name, plain.length]).toEqual([name, plainSize]);
        kinds.push(kind);
      }
    }
  }
  const counts = Object.entries(Object.groupBy(kinds, (kind) => kind!));
  expect(Object.fromEntries(counts.map(([kind, files]) => [kind, files?.length]))).toEqual({
    image: 34,
    video: 1,
    video_note: 1,
    audio: 6,
    file: 2,
  });
});

test('the demo data includes an archived chat, a scheduled message and a supervised child, and a reset recreates it', async () => {
  const [marina, igor] = server.people.list();
  const user = await signIn(server, marina);
  const { conversations } = (await user.call('GET', '/conversations')).body;
  expect(conversations.map(({ type }: { type: string }) => type)).toEqual(
    expect.arrayContaining(['direct', 'group']),
  );
  const withIgor = conversations.find(
    (chat: { participant?: { id: string } }) => chat.participant?.id === igor!.userId,
  );
  expect(withIgor.unreadCount).toBeGreaterThan(0);
  const page = (await user.call('GET', `/conversations/${withIgor.id}/messages?limit=100`)).body;
  expect(page.messages).toHaveLength(100);
  expect(page.hasMore).toBe(true);
  expect((await user.call('GET', '/conversations?archived=true')).body.conversations).toHaveLength(1);

  const { countsByConversation } = (await user.call('GET', '/scheduled-messages/summary')).body;
  expect(Object.values(countsByConversation)).toEqual([1]);

  const { children } = (await user.call('GET', '/parental/children')).body;
  const path = `/parental/children/${children[0].user.id}/approvals`;
  const { approvals } = (await user.call('GET', path)).body;
  expect(approvals.map(({ status, direction }: Record<string, string>) => `${status} ${direction}`)).toEqual([
    'PENDING INCOMING',
    'PENDING CONTACT_ADD',
    'PENDING OUTGOING',
    'DECLINED OUTGOING',
    'APPROVED OUTGOING',
  ]);

  const { message } = await server.control<{ message: { conversationId: string } }>('POST', '/say', {
    as: igor!.username,
    to: marina!.username,
    text: 'Ау!',
  });
  expect(message.conversationId).toBe(withIgor.id);

  await server.control('POST', '/reset', { data: 'demo' });
  expect((await user.call('GET', '/auth/me')).status).toBe(401);
  const recreated = server.people.list()[0]!;
  expect(recreated.userId).not.toBe(marina!.userId);
  expect((await signIn(server, recreated)).id).toBe(recreated.userId);
});
