import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import { bytesToBase64 } from '@/crypto/encoding';
import { encryptMessage } from '@/crypto/envelopes';
import { setE2eChatKey } from '@/crypto/key-store';
import { prepareStubEnvelope } from '@/crypto/legacy-stub';
import { flushPendingOperations } from '@/messaging/pending-operations';
import { encodeAttachmentMessage } from '@/model/contents/attachments';
import type { FeedSource } from '@/model/types/feed';
import type { MessageEnvelope, MessageReaction } from '@/model/types/messages';
import { LEGACY_SPACE_ID, type Space } from '@/model/types/spaces';
import { randomBytes } from '@/platform/random';
import { deleteItem, getItem, setItem } from '@/platform/secure-store';
import { emitChannelEvent, emitServerEvent } from '@/session/server-events';
import { upsertLocalConversation } from '@/storage/conversations';
import { loadFeedCache } from '@/storage/feed-cache';
import { getAccountDb } from '@/storage/local-db';
import {
  deleteMessagesForConversation,
  hideMessagesLocally,
  upsertMessages,
  upsertPendingOutgoing,
  writeViews,
} from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import { chat, message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useImageViewerStore } from '@/store/viewer-stores';
import { useFeedStore } from '.';
import { getPrefetchedPage } from './state';

const keyListeners = vi.hoisted(() => [] as ((conversationId: string) => void)[]);
vi.mock('@/crypto/chat-keys', async (original) => ({
  ...(await original<typeof import('@/crypto/chat-keys')>()),
  onChatKeysChanged: (listener: (conversationId: string) => void) => keyListeners.push(listener),
}));

/** The server's data, and the requests it has received. */
const server = {
  posts: [] as MessageEnvelope[],
  sources: [] as FeedSource[],
  preferences: { hiddenKinds: [] as string[], mutedConversationIds: [] as string[] },
  requests: [] as string[],
  /** Requests that start with the key fail with this status. */
  rejections: {} as Record<string, number>,
  isReachable: true,
  /** Holds back responses, after they have been computed, until it resolves. */
  responseDelay: Promise.resolve(),
};

function respond(method: string, url: URL, body: string): unknown {
  const { pathname, searchParams } = url;
  if (pathname.endsWith('/feed/preferences')) {
    if (method === 'PUT') Object.assign(server.preferences, JSON.parse(body));
    return { ...server.preferences };
  }
  const [, profileOf] = /users\/(\w+)\/public-profile/.exec(pathname) ?? [];
  if (profileOf) return { user: { id: profileOf, username: profileOf, displayName: profileOf } };
  const [, messageId] = /\/messages\/([\w-]+)$/.exec(pathname) ?? [];
  if (messageId && method === 'GET') return { message: server.posts.find(({ id }) => id === messageId) };
  if (!pathname.endsWith('/feed')) return {};
  const before = Number(searchParams.get('beforeSequence') ?? Number.POSITIVE_INFINITY);
  const older = server.posts
    .filter(({ sequence }) => Number(sequence) < before)
    .sort((a, b) => Number(b.sequence) - Number(a.sequence));
  const messages = older.slice(0, Number(searchParams.get('limit')));
  const hasMore = older.length > messages.length;
  return {
    messages,
    conversations: server.sources,
    users: server.sources.map(({ feedOwnerId: id }) => ({ id, displayName: id })),
    nextCursor: hasMore ? messages.at(-1)!.sequence : null,
    hasMore,
  };
}

vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit) => {
  const url = new URL(address);
  const request = `${method} ${url.pathname.replace(/^.*?(?=\/(feed|conversations|users|devices|spaces|inbox)\b)/, '')}${url.search}`;
  if (!server.isReachable) throw new TypeError('Failed to fetch');
  server.requests.push(request);
  const rejection = Object.entries(server.rejections).find(([start]) => request.startsWith(start));
  const result = JSON.stringify(rejection ? {} : respond(method, url, String(body)));
  await server.responseDelay;
  return new Response(result, { status: rejection?.[1] ?? 200 });
});

const source = (id: string, fields: Partial<FeedSource> = {}): FeedSource => ({
  id,
  type: 'GROUP',
  title: null,
  titleCiphertext: null,
  metadataVersion: null,
  avatarRef: null,
  spaceId: LEGACY_SPACE_ID,
  isOpen: false,
  isChannel: false,
  channelUsername: null,
  discussionsEnabled: false,
  feedOwnerId: null,
  botUserId: null,
  isMember: false,
  myRole: null,
  ...fields,
});

async function post(sequence: number, text = `post ${sequence}`, fields: Partial<MessageEnvelope> = {}) {
  const { conversationId = 'posts-of-anna' } = fields;
  const { messageId: id, ...record } = message(sequence, { conversationId });
  const { ciphertext, cryptoFormat } = await prepareStubEnvelope(conversationId, 0, text);
  const audience = { feedToContacts: true, feedSpaceIds: [] };
  return { ...record, id, ciphertext, cryptoFormat, ...audience, ...fields } as MessageEnvelope;
}

const posts = (from: number, to: number) =>
  Promise.all(Array.from({ length: from - to + 1 }, (_, index) => post(from - index)));

const feed = () => useFeedStore.getState();
const listed = (key = '__all__') => feed().lists[key]?.items ?? [];
const texts = (key?: string) => listed(key).map(({ text }) => text);
const sequences = () => listed().map(({ sequence }) => Number(sequence));
const entry = (sequence: number) => listed().find((item) => item.sequence === String(sequence))!;
/** Lists reactions as "user emoji", and votes as "user option". */
const reactionsOf = (sequence: number) =>
  entry(sequence).reactions.map(({ userId, emoji, attachmentId }) =>
    [userId, attachmentId ?? emoji].join(' '),
  );
const feedRequests = () => server.requests.filter((request) => request.startsWith('GET /feed?'));

function delayResponses() {
  const { promise, resolve } = Promise.withResolvers<void>();
  server.responseDelay = promise;
  return () => {
    server.responseDelay = Promise.resolve();
    resolve();
  };
}

function signIn(id: string) {
  setActiveAccountScope(id);
  useAuthStore.setState({
    status: 'authenticated',
    user: { id, username: 'masha', email: 'm@example.org' } as never,
  });
}

let ownId: string;
beforeEach(() => {
  ownId = signInNewUser();
  signIn(ownId);
  Object.assign(server, {
    posts: [],
    sources: [
      source('posts-of-anna', { feedOwnerId: 'anna' }),
      source('news', { isChannel: true, isMember: true, title: 'Новости' }),
    ],
    preferences: { hiddenKinds: [], mutedConversationIds: [] },
    requests: [],
    rejections: {},
    isReachable: true,
    responseDelay: Promise.resolve(),
  });
});

test('changes made while a page is loading are not undone by it', async () => {
  server.posts = await posts(4, 1);
  await feed().load(null);
  const release = delayResponses();
  const loading = feed().load(null);
  await vi.waitFor(() => expect(feedRequests()).toHaveLength(2));
  const deleted = {
    conversationId: 'posts-of-anna',
    messageId: 'message-3',
    deletedAt: '2026-03-01T11:00:00.000Z',
  };
  emitServerEvent('message.deleted', deleted);
  emitServerEvent('message.new', { conversationId: 'posts-of-anna', message: await post(5) });
  const reaction = { conversationId: 'posts-of-anna', messageId: 'message-2', userId: 'boris', emoji: '👍' };
  emitServerEvent('message.reaction_changed', reaction);
  const edited = await post(1, 'edited');
  emitServerEvent('message.edited', {
    ...deleted,
    messageId: 'message-1',
    ciphertext: edited.ciphertext,
    editedAt: deleted.deletedAt,
  });
  await vi.waitFor(() => expect(texts()).toEqual(['post 5', 'post 4', 'post 2', 'edited']));
  release();
  await loading;
  expect(texts()).toEqual(['post 5', 'post 4', 'post 2', 'edited']);
  expect(entry(2).reactions).toEqual([{ userId: 'boris', emoji: '👍', attachmentId: null }]);
});

test('an edit of an entry that is still loading is not lost', async () => {
  server.posts = [await post(1)];
  const release = delayResponses();
  const loading = feed().load(null);
  await vi.waitFor(() => expect(feedRequests()).toHaveLength(1));
  const edited = await post(1, 'edited', { editedAt: '2026-03-01T11:00:00.000Z' });
  server.posts = [edited];
  emitServerEvent('message.edited', { ...edited, messageId: edited.id });
  release();
  await loading;
  await vi.waitFor(() => expect(texts()).toEqual(['edited']));
});

test('an open image disappears with the last post that contains it', async () => {
  const keyB64 = bytesToBase64(randomBytes(32));
  const imageFields = { name: 'a.jpg', mime: 'image/jpeg', kind: 'image', size: 9, plainSize: 9 } as const;
  const forwarded = encodeAttachmentMessage('', [{ ...imageFields, attachmentId: 'a', keyB64 }]);
  server.posts = [await post(2, forwarded), await post(1, forwarded)];
  await feed().load(null);
  useImageViewerStore.getState().open(entry(1).attachments, 0);
  for (const [sequence, deletedIds] of [
    [2, []],
    [1, ['a']],
  ] as const) {
    const deleted = { conversationId: 'posts-of-anna', messageId: `message-${sequence}` };
    emitServerEvent('message.deleted', { ...deleted, deletedAt: '2026-03-01T11:00:00.000Z' });
    await vi.waitFor(() => expect(sequences()).not.toContain(sequence));
    expect([...useImageViewerStore.getState().deletedIds]).toEqual(deletedIds);
  }
});

test('the prefetched page follows changes made before the user scrolls to it', async () => {
  server.posts = await posts(35, 1);
  await feed().load(null);
  const event = { conversationId: 'posts-of-anna', messageId: 'message-20' };
  emitServerEvent('message.reaction_changed', { ...event, userId: 'boris', emoji: '👍' });
  emitServerEvent('message.deleted', {
    ...event,
    messageId: 'message-18',
    deletedAt: '2026-03-01T11:00:00.000Z',
  });
  await vi.waitFor(() => expect(getPrefetchedPage('__all__')).toBeDefined());
  const release = delayResponses();
  void feed().loadMore(null); // waits for the page after that
  await vi.waitFor(() => expect(listed()).toHaveLength(19));
  expect(sequences()).not.toContain(18);
  expect(entry(20).reactions).toHaveLength(1);
  release();
});

test('an older page that arrives after a refresh leaves no gap', async () => {
  server.posts = await posts(60, 1);
  await feed().load(null);
  await feed().loadMore(null);
  const release = delayResponses();
  // The first one uses the prefetched page, the second sends a request.
  const older = [feed().loadMore(null), feed().loadMore(null)];
  await vi.waitFor(() => expect(listed()).toHaveLength(30));
  server.responseDelay = Promise.resolve();
  await feed().load(null, 'refresh');
  expect(listed()).toHaveLength(10);
  release();
  await Promise.all(older);
  await feed().loadMore(null);
  expect(sequences()).toEqual(Array.from({ length: 20 }, (_, index) => 60 - index));
});

test('the user’s own reaction stays, even if the page was generated before it', async () => {
  server.posts = await posts(3, 1);
  await feed().load(null);
  const release = delayResponses();
  const change = feed().toggleReaction(entry(2), '👍');
  const loading = feed().load(null);
  await vi.waitFor(() => expect(feedRequests()).toHaveLength(2));
  release();
  await Promise.all([change, loading]);
  expect(reactionsOf(2)).toEqual([`${ownId} 👍`]);
});

test.each([
  ['from the other device', ['👍', '🔥'], '🔥'],
  ['from this device', ['🔥', '👍'], '👍'],
])(
  'when two of a user’s devices react at the same time, the later reaction wins: %s',
  async (_, reported, last) => {
    server.posts = await posts(1, 1);
    await feed().load(null);
    const release = delayResponses();
    const change = feed().toggleReaction(entry(1), '👍');
    await vi.waitFor(() => expect(server.requests.at(-1)).toMatch(/^PUT/));
    const event = { conversationId: 'posts-of-anna', messageId: 'message-1', userId: ownId };
    for (const emoji of reported) emitServerEvent('message.reaction_changed', { ...event, emoji });
    await vi.waitFor(() => expect(reactionsOf(1)).toEqual([`${ownId} 👍`]));
    release();
    await change;
    await vi.waitFor(() => expect(reactionsOf(1)).toEqual([`${ownId} ${last}`]));
  },
);

test('a vote is stored on the device until the server has all of it, as the page may close before that', async () => {
  server.posts = await posts(1, 1);
  await feed().load(null);
  const release = delayResponses();
  const vote = feed().setPollVote(entry(1), ['poll:0', 'poll:1']);
  const listQueuedKeys = async () =>
    (await listPendingOperations()).map(({ payload }) => payload?.attachmentId);
  await vi.waitFor(async () => expect(await listQueuedKeys()).toEqual(['poll:0', 'poll:1']));
  release();
  await vote;
  expect(await listQueuedKeys()).toEqual([]);
});

test('after a restart the device shows its entries immediately, and the server corrects all of them', async () => {
  server.posts = [...(await posts(44, 1)), await post(45, 'post 45', { conversationId: 'news' })];
  await feed().load(null);
  await feed().loadMore(null);
  await feed().loadMore(null);
  await vi.waitFor(async () => expect(await loadFeedCache('list:__all__')).toContain('message-16'));

  setActiveAccountScope(null);
  expect(feed().lists).toEqual({});
  server.posts = server.posts.filter(({ id }) => id !== 'message-20');
  server.posts = await Promise.all(
    server.posts.map((existing) =>
      existing.id === 'message-17' ? post(17, 'edited', { editedAt: '2026-03-02T10:00:00.000Z' }) : existing,
    ),
  );
  server.posts.push(await post(46));
  server.sources[1]!.title = 'Вести';
  signIn(ownId);
  const release = delayResponses();
  const loading = feed().load(null);
  await vi.waitFor(() =>
    expect(feed().lists.__all__).toMatchObject({ loaded: true, isLoading: false, isSyncing: true }),
  );
  expect(texts()).toHaveLength(30);
  expect(feed().titles.news).toBe('Новости');
  release();
  await loading;
  const expected = Array.from({ length: 31 }, (_, index) => 46 - index).filter((sequence) => sequence !== 20);
  expect(sequences()).toEqual(expected);
  expect(entry(17).text).toBe('edited');
  expect(feed().titles.news).toBe('Вести');
});

test('an entry whose key arrives late is then decrypted', async () => {
  const key = randomBytes(32);
  const { ciphertext, header } = encryptMessage({
    chatKey: key,
    keyId: 'key',
    ctx: { conversationId: 'news', senderId: 'anna', keyVersion: 1 },
    plaintext: 'Новости',
    messageKey: randomBytes(32),
    nonce: randomBytes(24),
    wrapNonce: randomBytes(24),
  });
  const encrypted = {
    conversationId: 'news',
    cryptoFormat: 'KEY_V2',
    ciphertext,
    messageHeader: header,
  } as const;
  server.posts = [await post(1, '', encrypted)];
  await feed().load(null);
  expect(entry(1)).toMatchObject({ text: null, decodeStatus: 'missing_session' });
  await setE2eChatKey('news', 1, JSON.stringify({ kid: 'key', key: bytesToBase64(key) }));
  for (const listener of keyListeners) listener('news');
  await vi.waitFor(() => expect(entry(1)).toMatchObject({ text: 'Новости', decodeStatus: 'decoded' }));
});

test('reconnecting after a long time loads what was missed, and keeps what is being read', async () => {
  server.posts = await posts(20, 1);
  await feed().load(null);
  await feed().loadMore(null);
  server.posts.push(...(await posts(45, 21)));
  emitChannelEvent('connected', undefined);
  await vi.waitFor(() => expect(sequences()).toEqual(Array.from({ length: 45 }, (_, index) => 45 - index)));

  server.posts.push(...(await posts(200, 46)));
  emitChannelEvent('connected', undefined);
  // Too much to fill the gap: the list starts over.
  await vi.waitFor(() => expect(sequences()).toEqual(Array.from({ length: 50 }, (_, index) => 200 - index)));
});

test('a new post appears in the lists of its audience, even if it is the first of its author', async () => {
  const keys = [null, LEGACY_SPACE_ID, 'work', 'home'];
  server.sources = [];
  for (const key of keys) await feed().load(key);
  server.sources = [source('posts-of-anna', { feedOwnerId: 'anna' })];
  const fields = { feedToContacts: false, feedSpaceIds: ['work'] };
  const newPost = await post(7, 'for work', fields);
  emitServerEvent('message.new', { conversationId: 'posts-of-anna', message: newPost });
  await vi.waitFor(() => expect(texts()).toEqual(['for work']));
  expect(keys.slice(1).map((key) => texts(key!))).toEqual([[], ['for work'], []]);
  expect(feed().users.anna?.displayName).toBe('anna');

  await upsertLocalConversation(chat({ conversationId: 'friends', type: 'group', title: 'Друзья' }));
  await useConversationListStore.getState().refreshFromLocal();
  const groupFields = { conversationId: 'friends', feedToContacts: undefined, feedSpaceIds: undefined };
  emitServerEvent('message.new', {
    conversationId: 'friends',
    message: await post(8, 'only said', groupFields),
  });
  const addedToFeed = await post(9, 'put into the feed', {
    ...groupFields,
    feedAt: '2026-03-01T10:00:00.000Z',
  });
  emitServerEvent('message.new', { conversationId: 'friends', message: addedToFeed });
  await vi.waitFor(() => expect(texts()).toEqual(['put into the feed', 'for work']));
  expect(feed().titles.friends).toBe('Друзья');
});

test('a rejected reaction reverts only the user’s own change', async () => {
  const before: MessageReaction[] = [
    { userId: ownId, emoji: '🔥' },
    { userId: 'boris', emoji: '👎' },
  ];
  server.posts = [await post(1, 'a', { reactions: before })];
  await feed().load(null);
  server.rejections = { 'PUT /conversations': 403 };
  const release = delayResponses();
  const change = feed().toggleReaction(entry(1), '👍');
  expect(reactionsOf(1)).toEqual(['boris 👎', `${ownId} 👍`]);
  const event = { conversationId: 'posts-of-anna', messageId: 'message-1' };
  emitServerEvent('message.reaction_changed', { ...event, userId: 'boris', emoji: '❤️' });
  await vi.waitFor(() => expect(reactionsOf(1)).toContain('boris ❤️'));
  release();
  await change;
  expect(reactionsOf(1)).toEqual(['boris ❤️', `${ownId} 🔥`]);
});

test.each([
  ['a reaction', () => feed().toggleReaction(entry(1), '👍'), ['👍'], ['PUT']],
  [
    'a vote',
    () => feed().setPollVote(entry(1), ['poll:1', 'poll:2']),
    ['🔥', 'poll:1', 'poll:2'],
    ['DELETE', 'PUT', 'PUT'],
  ],
])(
  '%s made offline is kept, even after a restart, and sent once back online',
  async (_, change, marks, sentMethods) => {
    const reactions = [
      { userId: ownId, emoji: '🔥' },
      { userId: ownId, emoji: '✅', attachmentId: 'poll:0' },
    ];
    const listOwnReactions = () => reactionsOf(1).map((reaction) => reaction.split(' ')[1]);
    server.posts = [await post(1, 'a', { reactions })];
    await feed().load(null);
    server.isReachable = false;
    await change();
    expect(listOwnReactions()).toEqual(expect.arrayContaining(marks));

    setActiveAccountScope(null);
    server.isReachable = true;
    signIn(ownId);
    await feed().load(null);
    expect(listOwnReactions()).toEqual(expect.arrayContaining(marks));

    server.requests = [];
    await flushPendingOperations();
    const methods = server.requests.map((request) => request.split(' ')[0]);
    expect(methods.filter((method) => method !== 'GET')).toEqual(sentMethods);
    expect(await listPendingOperations()).toEqual([]);
  },
);

test('a queued reaction that is rejected later does not stay', async () => {
  server.posts = await posts(1, 1);
  await feed().load(null);
  server.isReachable = false;
  await feed().toggleReaction(entry(1), '👍');
  expect(reactionsOf(1)).toEqual([`${ownId} 👍`]);
  server.isReachable = true;
  server.rejections = { 'PUT /conversations': 403 };
  await flushPendingOperations();
  await vi.waitFor(() => expect(reactionsOf(1)).toEqual([]));
});

test('a vote that fails halfway keeps what the server has confirmed', async () => {
  const vote = (key: string) => ({
    userId: ownId,
    emoji: key === 'poll:closed' ? '🛑' : '✅',
    attachmentId: key,
  });
  server.posts = [await post(1, 'a', { reactions: [vote('poll:closed'), vote('poll:0'), vote('poll:1')] })];
  await feed().load(null);
  server.requests = [];
  server.rejections = { 'PUT /conversations': 403 };
  await feed().setPollVote(entry(1), ['poll:1', 'poll:2']);
  expect(server.requests.map((request) => request.split('/reactions')[1] || request.split(' ')[0])).toEqual([
    '?attachmentId=poll%3A0',
    'PUT',
  ]);
  expect(reactionsOf(1)).toEqual([`${ownId} poll:closed`, `${ownId} poll:1`]);
});

test('behind the decoy PIN the feed is empty and sends no requests', async () => {
  server.posts = await posts(3, 1);
  await feed().load(null);
  feed().markReplied('message-1');
  setDecoyMode(true);
  try {
    server.requests = [];
    await feed().loadFromDevice();
    await feed().load(null);
    await feed().syncPreferences();
    feed().toggleKind('bot');
    emitServerEvent('message.new', { conversationId: 'posts-of-anna', message: await post(4) });
    emitChannelEvent('connected', undefined);
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(listed()).toEqual([]);
    expect(feed()).toMatchObject({ conversations: {}, users: {}, repliedIds: {} });
    expect(server.requests.filter((request) => request.includes('/feed'))).toEqual([]);
    expect(await getItem('feedHiddenKinds')).toBeNull();
  } finally {
    setDecoyMode(false);
  }
  await feed().load(null);
  expect(texts()).toHaveLength(3);
  expect(feed().repliedIds).toEqual({ 'message-1': true });
});

test('a hidden chat is in the feed only while the hidden folder is open', async () => {
  server.posts = [await post(2), await post(1, 'secret', { conversationId: 'news' })];
  await feed().load(null);
  useConversationListStore.setState({ secretIds: new Set(['news']) });
  expect(texts()).toEqual(['post 2']);
  const secret = await post(3, 'secret, too', { conversationId: 'news' });
  emitServerEvent('message.new', { conversationId: 'news', message: secret });
  emitServerEvent('message.new', { conversationId: 'posts-of-anna', message: await post(4) });
  await vi.waitFor(() => expect(texts()).toContain('post 4'));
  expect(texts()).toEqual(['post 4', 'post 2']);
  await feed().load(null);
  expect(texts()).toEqual(['post 2']);
  useHiddenChatsStore.setState({ revealed: true });
  await vi.waitFor(() => expect(texts()).toEqual(['post 2', 'secret']));
  useHiddenChatsStore.getState().hide();
  expect(texts()).toEqual(['post 2']);
});

test('hiding a space on this device removes its entries, including the stored ones', async () => {
  const [global, work] = [LEGACY_SPACE_ID, 'work'].map((id) => ({ id }) as Space);
  useSpacesStore.setState({ spaces: [global!, work!] });
  server.sources.push(source('work-news', { isChannel: true, spaceId: 'work' }));
  const fields = { feedToContacts: false, feedSpaceIds: ['work'] };
  server.posts = [
    await post(3),
    await post(2, 'for work', fields),
    await post(1, 'of work', { conversationId: 'work-news' }),
  ];
  feed().setActiveSpace('work');
  await feed().load(null);
  expect(texts()).toHaveLength(3);
  await vi.waitFor(async () => expect(await loadFeedCache('list:__all__')).toContain('message-1'));
  server.posts = server.posts.slice(0, 1);
  feed().muteSource('work-news');
  useSpacesStore.setState({ spaces: [global!] });
  expect(texts()).toEqual(['post 3']);
  expect(feed()).toMatchObject({ activeSpaceId: null, mutedIds: [] });
  expect(feed().conversations['work-news']).toBeUndefined();
  await vi.waitFor(async () =>
    expect((await loadFeedCache('list:__all__')) ?? '').not.toContain('message-1'),
  );
});

test('an entry disappears with its message, even if only this device knows that it has expired', async () => {
  server.posts = await posts(3, 1);
  await feed().load(null);
  await writeViews([
    {
      messageId: 'message-2',
      conversationId: 'posts-of-anna',
      renderText: null,
      decodeStatus: 'tombstoned',
      decodedAt: null,
    },
  ]);
  await vi.waitFor(() => expect(texts()).toEqual(['post 3', 'post 1']));
});

test('messages deleted in a chat stay out of the feed, even if the server keeps returning them', async () => {
  server.posts = [await post(4, 'news', { conversationId: 'news' }), ...(await posts(3, 1))];
  await feed().load(null);
  await upsertMessages([message(2, { conversationId: 'posts-of-anna' })]);
  await hideMessagesLocally(['message-2']);
  await vi.waitFor(() => expect(texts()).toEqual(['news', 'post 3', 'post 1']));
  await feed().load(null, 'refresh');
  expect(texts()).toEqual(['news', 'post 3', 'post 1']);

  await upsertMessages([message(5, { conversationId: 'news' })]);
  expect(texts()).toHaveLength(3); // a new message is no reason to remove any
  await vi.waitFor(async () => expect(await loadFeedCache('list:__all__')).toContain('message-4'));
  await deleteMessagesForConversation('news');
  expect(texts()).toEqual(['post 3', 'post 1']);
  await vi.waitFor(async () => expect(await loadFeedCache('list:__all__')).not.toContain('message-4'));
  expect(await loadFeedCache('list:__all__')).toContain('message-3');
});

test('feed filters are synchronised between the user’s devices', async () => {
  await setItem('feedHiddenKinds', '["system"]');
  await feed().loadFromDevice();
  expect(feed().hiddenKinds).toEqual(['system']);
  await feed().syncPreferences();
  expect(server.preferences.hiddenKinds).toEqual(['system']); // until now, only the device had it

  server.preferences = { hiddenKinds: [], mutedConversationIds: ['news'] };
  await feed().syncPreferences();
  expect(feed()).toMatchObject({ hiddenKinds: [], mutedIds: ['news'] });
  server.preferences.mutedConversationIds = [];
  await feed().syncPreferences();
  expect(feed().mutedIds).toEqual([]); // shown again on another device

  await feed().load(null);
  feed().muteSource('news');
  await vi.waitFor(() => expect(server.preferences.mutedConversationIds).toEqual(['news']));
  server.requests = [];
  feed().unmuteSource('news');
  await vi.waitFor(() => expect(server.requests.at(-1)).toMatch(/^GET .feed[?]/));

  server.rejections = { 'PUT /feed/preferences': 500 };
  feed().toggleKind('bot');
  await vi.waitFor(() => expect(server.requests.at(-1)).toBe('PUT /feed/preferences'));
  server.rejections = {};
  await feed().syncPreferences();
  expect(feed().hiddenKinds).toEqual(['bot']);
  expect(server.preferences.hiddenKinds).toEqual(['bot']);
  expect(await getItem('feedHiddenKinds')).toBe('["bot"]');
  await deleteItem('feedHiddenKinds');
});

test('sources hidden while an earlier change is being sent stay hidden if the app closes', async () => {
  await feed().syncPreferences();
  server.responseDelay = new Promise(() => {});
  for (const id of ['news', 'jokes']) feed().muteSource(id);
  await vi.waitFor(async () => expect(await loadFeedCache('feedPreferencesUntold')).toContain('jokes'));
  server.responseDelay = Promise.resolve();
  for (const account of [null, ownId]) setActiveAccountScope(account);
  await feed().syncPreferences();
  expect(feed().mutedIds).toEqual(['news', 'jokes']);
  expect(server.preferences.mutedConversationIds).toEqual(['news', 'jokes']);
});

test('what another device has hidden stays hidden when this one hides more, even after a failed request', async () => {
  await feed().syncPreferences();
  server.preferences.mutedConversationIds = ['by phone'];
  feed().muteSource('here');
  await vi.waitFor(() => expect(server.preferences.mutedConversationIds).toEqual(['by phone', 'here']));
  await vi.waitFor(() => expect(feed().mutedIds).toEqual(['by phone', 'here']));

  Object.assign(server, { rejections: { 'PUT /feed/preferences': 500 }, requests: [] });
  feed().unmuteSource('here');
  await vi.waitFor(() => expect(server.requests.at(-1)).toBe('PUT /feed/preferences'));
  server.rejections = {};
  server.preferences.mutedConversationIds = ['by phone', 'here', 'later'];
  await feed().syncPreferences();
  expect(server.preferences.mutedConversationIds).toEqual(['by phone', 'later']);
  expect(feed().mutedIds).toEqual(['by phone', 'later']);

  Object.assign(server, { rejections: { 'PUT /feed/preferences': 500 }, requests: [] });
  feed().muteSource('brief');
  await vi.waitFor(() => expect(server.requests.at(-1)).toBe('PUT /feed/preferences'));
  Object.assign(server, { rejections: {}, requests: [] });
  feed().unmuteSource('brief');
  await vi.waitFor(() => expect(server.requests.at(-1)).toBe('PUT /feed/preferences'));
  expect(server.preferences.mutedConversationIds).toEqual(['by phone', 'later']);
});

test('sources hidden offline are reported after reconnecting, whatever screen is open', async () => {
  await feed().syncPreferences();
  server.isReachable = false;
  feed().muteSource('news');
  feed().toggleKind('bot');
  await vi.waitFor(async () => {
    const unsentPreferences = JSON.parse((await loadFeedCache('feedPreferencesUntold')) ?? '{}');
    expect(unsentPreferences).toEqual({ mutedConversationIds: { news: true }, hiddenKinds: { bot: true } });
  });
  server.isReachable = true;
  emitChannelEvent('connected', undefined);
  await vi.waitFor(() =>
    expect(server.preferences).toEqual({ hiddenKinds: ['bot'], mutedConversationIds: ['news'] }),
  );
});

test('the next user starts with their own filter, and the server receives nothing of the previous one', async () => {
  feed().toggleKind('bot');
  await vi.waitFor(() => expect(server.preferences.hiddenKinds).toEqual(['bot']));
  await useAuthStore.getState().logout();
  Object.assign(server, { preferences: { hiddenKinds: [], mutedConversationIds: [] }, requests: [] });
  signIn(signInNewUser());
  await feed().loadFromDevice();
  await feed().syncPreferences();
  expect(feed().hiddenKinds).toEqual([]);
  expect(server.requests).not.toContain('PUT /feed/preferences');
});

test('voters without posts are fetched once, and one that no longer exists does not hide the others', async () => {
  server.rejections = { 'GET /users/gone': 404 };
  await feed().loadPeople(['gone', 'lena', 'lena']);
  await feed().loadPeople(['lena']);
  await feed().loadPeople(['mira'], AbortSignal.abort());
  expect(Object.keys(feed().users)).toEqual(['lena']);
  expect(server.requests.filter((request) => request.includes('lena'))).toHaveLength(1);
});

test('a post waits above the feed until its entry arrives', async () => {
  server.sources.push(source('own', { feedOwnerId: ownId, isMember: true, myRole: 'OWNER' }));
  await feed().load(null);
  const optionsJson = JSON.stringify({ feedAudience: { toContacts: true, spaceIds: ['work'] } });
  const record = unsent('client-9', { conversationId: 'own', draftText: 'Всем привет', optionsJson });
  await upsertPendingOutgoing(record);
  await upsertPendingOutgoing(unsent('other'));
  await feed().loadFromDevice();
  expect(feed().pendingPosts).toMatchObject([
    {
      conversationId: 'own',
      audience: { spaceIds: ['work'] },
      row: { renderText: 'Всем привет', sendStatus: 'pending' },
    },
  ]);
  const displayedCounts: number[] = [];
  const unsubscribe = useFeedStore.subscribe(({ pendingPosts }) => {
    displayedCounts.push(pendingPosts.length + listed().length);
  });
  const sent = await post(9, 'Всем привет', { conversationId: 'own', senderId: ownId });
  emitServerEvent('message.new', { conversationId: 'own', message: sent });
  await vi.waitFor(() => expect(feed().pendingPosts).toEqual([]));
  unsubscribe();
  expect(texts()).toEqual(['Всем привет']);
  expect(displayedCounts).not.toContain(0);
});

test('a post that a full device cannot discard stays visible, because it will still be sent', async () => {
  const optionsJson = JSON.stringify({ feedAudience: { toContacts: true, spaceIds: [] } });
  await upsertPendingOutgoing(unsent('client-9', { conversationId: 'own', optionsJson }));
  await feed().loadFromDevice();
  const { pendingPosts } = feed();
  await (await getAccountDb()).exec(`CREATE TRIGGER full BEFORE DELETE ON pending_outgoing_messages
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  await expect(feed().discardPost(pendingPosts[0]!)).rejects.toThrow('full');
  expect(feed().pendingPosts).toEqual(pendingPosts);
});
