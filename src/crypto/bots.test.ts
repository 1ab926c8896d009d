import { x25519 } from '@noble/curves/ed25519.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { recordServerTime, serverNow } from '@/core/clock';
import { sealRecentHistoryToBot } from '@/messaging/assistant-history';
import { encodeAttachmentMessage } from '@/model/contents/attachments';
import { encodeContactMessage } from '@/model/contents/contact';
import { randomBytes } from '@/platform/random';
import { ApiError, apiClient } from '@/session/api-client';
import type { E2eBot } from './e2e-state';
import { bytesToBase64 } from './encoding';
import { botsToSealTo } from './encrypted-chat-bots';
import { decryptWithMessageKey, encryptMessage, type KeyV2Header, openMessageKeyAsBot } from './envelopes';
import { setE2eChatKey } from './key-store';
import { decodeIncomingEnvelope, prepareOutgoingEnvelope } from './message-envelopes';

const DAY_MS = 24 * 60 * 60 * 1000;

recordServerTime(Date.now() + 30 * DAY_MS); // this device's clock is behind

const chatKey = randomBytes(32);
const storedKey = JSON.stringify({ kid: 'k1', key: bytesToBase64(chatKey) });
const identities = new Map<string, { identityPrivateKey: string; identityPublicKey: string }>();

function createBot(name: string, changes: Partial<E2eBot> = {}): E2eBot {
  const secret = randomBytes(32);
  const identityPublicKey = bytesToBase64(x25519.getPublicKey(secret));
  identities.set(name, { identityPrivateKey: bytesToBase64(secret), identityPublicKey });
  const device = { deviceId: `${name}-device`, identityPublicKey, signingPublicKey: '' };
  return { botUserId: name, username: `${name}_Bot`, readsAll: false, ...device, ...changes };
}

const news = createBot('news');
const broken = createBot('broken', { identityPublicKey: bytesToBase64(new Uint8Array(32)) });
const all = createBot('all', { readsAll: true });
const guest = createBot('guest');

let requestedPaths: string[];
/** The server's responses by path. */
let responses: Record<string, (path: string) => unknown>;
let posted: { path: string; body: { wraps?: { messageId: string }[] } }[];
let respondToPost: (path: string) => unknown;

beforeEach(async () => {
  setActiveAccountScope(`u${Math.random()}`);
  requestedPaths = [];
  posted = [];
  const state = { keyVersion: 1, keyId: 'k1', eligible: true, devices: [], bots: [news, broken, all] };
  responses = {
    '/conversations/c1/e2e/guest-bots': () => ({ bots: [guest] }),
    '/conversations/c1/e2e': () => state,
  };
  respondToPost = (path) => (path === '/devices/register' ? { device: { id: 'd1' } } : { addedCount: 10 });
  vi.spyOn(apiClient, 'get').mockImplementation(async (path) => {
    requestedPaths.push(path);
    const prefix = Object.keys(responses).find((start) => path.startsWith(start));
    return responses[prefix!]!(path) as never;
  });
  vi.spyOn(apiClient, 'post').mockImplementation(async (path, body) => {
    posted.push({ path, body: body as object });
    return respondToPost(path) as never;
  });
  await setE2eChatKey('c1', 1, storedKey);
});
afterEach(() => {
  vi.restoreAllMocks();
  setActiveAccountScope(null);
});

test.each<[text: string, repliesTo: string | null, readers: string[], lookedUpName: string | null]>([
  ['просто текст', null, ['all'], null],
  ['  /start', null, ['news', 'broken', 'all'], null],
  ['@News_Bot, привет', null, ['news', 'all'], null],
  ['Спроси:«@news_bot»', null, ['news', 'all'], null],
  ['почта@News_Bot, привет', null, ['all'], null],
  ['Пиши на anna@guest_bot.example и https://a.example/@guest_bot', null, ['all'], null],
  [encodeContactMessage({ name: 'Анна', phones: [], emails: ['a@guest_bot.example'] }), null, ['all'], null],
  [encodeAttachmentMessage('/start', []), null, ['news', 'broken', 'all'], null],
  ['да', 'news', ['news', 'all'], null],
  ['@ab', null, ['all'], null],
  ['@Some_One и @news_bot', null, ['news', 'all', 'guest'], 'some_one'],
  ['спроси @Some-One.', null, ['all', 'guest'], 'some-one'],
])('%j in reply to %s is encrypted for %j', async (text, repliesTo, readers, lookedUpName) => {
  const recipients = await botsToSealTo('c1', text, repliesTo);
  expect(recipients.map(({ botUserId }) => botUserId)).toEqual(readers);
  const lookups = requestedPaths.filter((path) => path.includes('guest-bots'));
  expect(lookups).toEqual(lookedUpName ? [`/conversations/c1/e2e/guest-bots?usernames=${lookedUpName}`] : []);
});

const encrypt = (plaintext: string) =>
  prepareOutgoingEnvelope({
    conversationId: 'c1',
    conversationType: 'group',
    keyVersion: 0,
    plaintext,
    senderId: 'anna',
  });

test('a bot can read a message addressed to it, and a bot with a broken key does not block sending', async () => {
  const { ciphertext, messageHeader } = await encrypt('/start');
  expect(messageHeader?.w?.map(({ to }) => to)).toEqual(['news', 'all']);
  const ctx = { conversationId: 'c1', senderId: 'anna', keyVersion: 1 };
  for (const wrap of messageHeader?.w ?? []) {
    const messageKey = openMessageKeyAsBot({ wrap, ctx, ...identities.get(wrap.to)! });
    expect(decryptWithMessageKey(messageKey, ctx, ciphertext)).toBe('/start');
  }
});

test('a bot’s message is decrypted with the key of its own slot, whichever sender the server reports', async () => {
  await setE2eChatKey('c1_b_42', 2, storedKey); // the id under which keys of the slot `bot:42` are stored
  const { ciphertext, header } = encryptMessage({
    chatKey,
    keyId: 'k1',
    ctx: { conversationId: 'c1', senderId: '42', keyVersion: 2 },
    plaintext: 'Я бот',
    messageKey: randomBytes(32),
    nonce: randomBytes(24),
    wrapNonce: randomBytes(24),
    slot: 'bot:42',
  });
  const message = { conversationId: 'c1', conversationType: 'group' as const, senderDeviceId: null };
  const envelope = { ...message, senderId: 'anyone', cryptoFormat: 'KEY_V2', ciphertext };
  expect(await decodeIncomingEnvelope({ ...envelope, messageHeader: header })).toMatchObject({
    text: 'Я бот',
  });
  expect(await decodeIncomingEnvelope({ ...envelope, messageHeader: { ...header, kid: 'k2' } })).toEqual({
    status: 'failed',
    reason: 'e2e-key-id-mismatch',
  });
});

/** Serves pages of one message repeated under new ids. Half of the last page is older than a week. */
function serveHistory(ciphertext: string, messageHeader: KeyV2Header | null, pages: number) {
  responses['/conversations/c1/messages'] = (path) => {
    const page = Number(new URLSearchParams(path.split('?')[1]).get('beforeSequence') ?? 0);
    const messages = Array.from({ length: 100 }, (_, index) => ({
      id: `m${page * 100 + index}`,
      conversationId: 'c1',
      sequence: String(10_000 - page * 100 - index),
      clientMessageId: `own-${page * 100 + index}`,
      senderId: 'anna',
      cryptoFormat: 'KEY_V2',
      ciphertext,
      messageHeader,
      createdAt: new Date(serverNow() - (page === pages - 1 && index >= 50 ? 8 * DAY_MS : 0)).toISOString(),
    }));
    return { messages, hasMore: true, nextCursor: String(page + 1) };
  };
}

test.each<[description: string, rejectedPost: number, readableCount: number]>([
  ['everything from the last week', Number.POSITIVE_INFINITY, 450],
  ['what the server accepted before it rejected a request', 2, 200],
])('a new assistant can read %s', async (_, rejectedPost, readableCount) => {
  const { ciphertext, messageHeader } = await encrypt('Привет');
  serveHistory(ciphertext, messageHeader, 5);
  const getWrapPosts = () => posted.filter(({ path }) => path === '/conversations/c1/e2e/bot-wraps');
  respondToPost = () => {
    if (getWrapPosts().length === rejectedPost) throw new ApiError(403);
    return { updatedCount: getWrapPosts().at(-1)?.body.wraps?.length };
  };
  expect(await sealRecentHistoryToBot('c1', 'news')).toBe(readableCount);
  expect(getWrapPosts().map(({ body }) => body.wraps?.length)).toEqual([200, 200, 50].slice(0, rejectedPost));
  // One bot could read this message from the start, the other is not in the chat.
  expect(await sealRecentHistoryToBot('c1', 'all')).toBe(0);
  expect(await sealRecentHistoryToBot('c1', 'guest')).toBe(0);
});
