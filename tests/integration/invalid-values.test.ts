import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildChatPeople } from '@/features/chat/people/use-chat-people';
import { getMessageReceipt } from '@/features/chat/rows/receipt';
import { plainTextOf } from '@/features/chat/rows/row-text';
import { chatName, previewText } from '@/messaging/chat-texts';
import { autoDeleteBadgeLabel } from '@/model/auto-delete-labels';
import { contentFields, notificationTexts } from '@/model/message-content';
import { parseChat } from '@/model/parsers/chats';
import { parseServerEvent } from '@/model/parsers/events';
import { parseEnvelope, parseMemberCursor } from '@/model/parsers/messages';
import type { Parser } from '@/model/parsers/parser';
import { parseContact, parseSessionUser } from '@/model/parsers/people';
import { parseSpace } from '@/model/parsers/spaces';
import { formatContactLabel, getProfileInitials } from '@/model/people';
import { formatClockTime, formatPresenceText } from '@/model/times';
import type { ConversationDetail } from '@/model/types/chats';
import type { MemberReadCursor, MessageEnvelope } from '@/model/types/messages';
import type { Contact } from '@/model/types/people';
import type { Space } from '@/model/types/spaces';
import { listLocalContacts, upsertLocalContacts } from '@/storage/contacts';
import { conversationRecordFromDetail } from '@/storage/conversation-detail';
import {
  getLocalConversation,
  upsertLocalConversationMembers,
  upsertLocalConversations,
} from '@/storage/conversations';
import {
  deleteMessagesForConversation,
  getMessageById,
  messageRecordFromEnvelope,
  replaceReactionsForMessage,
  upsertMessages,
} from '@/storage/messages';
import { upsertLocalSpaces } from '@/storage/spaces';
import { signInNewUser } from '@/storage/test-fixtures';
import { previewTextOf } from '@/store/message-store/preview-fields';
import { compareSequences } from '@/store/message-store/timeline/chain';
import { toRowFromMessage } from '@/store/message-store/timeline/rows';
import { type ApiUser, signIn } from '../helpers/api-user';
import { startServer, type TestServer } from '../helpers/server';

/*
 * Takes real responses of the server, replaces each field in turn with invalid values, and uses them like the
 * app does: stores them, reads them back, and creates the texts that screens display.
 */

const INVALID_VALUES = [7, -1.5, 'abc', '', true, null, {}, [], [{ id: 7 }]];

type Json = Record<string, unknown>;

/** Returns the paths of all fields, including those of nested records and of the first item of each list. */
function listFieldPaths(value: unknown): string[][] {
  if (typeof value !== 'object' || value === null) return [];
  const entries = Object.entries(value).slice(0, Array.isArray(value) ? 1 : undefined);
  return entries.flatMap(([name, field]) => [
    [name],
    ...listFieldPaths(field).map((path) => [name, ...path]),
  ]);
}

function withInvalidValue(record: Json, path: string[], value: unknown): Json {
  const copy = structuredClone(record);
  let parent = copy;
  for (const name of path.slice(0, -1)) parent = parent[name] as Json;
  parent[path.at(-1)!] = value;
  return copy;
}

/** Expects texts, numbers or nothing: React throws on objects, and does not display booleans. */
const expectRenderable = (...texts: unknown[]) => {
  for (const text of texts) expect(['string', 'number'], String(text)).toContain(typeof (text ?? ''));
};

async function storeAndRenderChat(chat: ConversationDetail) {
  await upsertLocalConversations([conversationRecordFromDetail(chat)]);
  await upsertLocalConversationMembers(chat.id, chat.members ?? []);
  const record = (await getLocalConversation(chat.id))!;
  const people = buildChatPeople(chat, new Map(), new Map());
  expectRenderable(
    chatName(record, null),
    previewText(record, null),
    autoDeleteBadgeLabel(record.autoDeleteSeconds),
  );
  expectRenderable(
    ...Object.values(people.names),
    ...(chat.pinnedMessages ?? []).map((pin) => pin.previewText),
  );
}

async function storeAndRenderMessage(envelope: MessageEnvelope) {
  // The same message cannot be stored under two IDs.
  await deleteMessagesForConversation(envelope.conversationId);
  await upsertMessages([messageRecordFromEnvelope(envelope)]);
  await replaceReactionsForMessage(envelope.id, envelope.reactions ?? []);
  const record = (await getMessageById(envelope.id))!;
  const row = toRowFromMessage(record, null, record.senderId, envelope.reactions);
  compareSequences(record.sequence, record.prevSequence ?? '0');
  expectRenderable(
    plainTextOf(row),
    formatClockTime(row.createdAt),
    ...Object.values(row.systemNoticePayload ?? {}),
  );
  expectRenderable(...row.reactions.map(({ emoji }) => emoji));
}

async function storeAndRenderContact(contact: Contact) {
  await upsertLocalContacts([contact]);
  expect((await listLocalContacts()).map(({ id }) => id)).toContain(contact.id);
  expectRenderable(formatContactLabel(contact), getProfileInitials(contact), formatPresenceText(contact));
}

async function renderReceipt({ userId, lastReadSeq, readAt }: MemberReadCursor) {
  if (lastReadSeq === null) return;
  const row = { isOwn: true, sequence: '1', sendStatus: 'delivered' } as Parameters<
    typeof getMessageReceipt
  >[0];
  getMessageReceipt(row, { id: 'c', type: 'group' }, { [userId]: { lastReadSeq, readAt } });
}

let server: TestServer;
let marina: ApiUser;
/** A complete record of each kind. */
let records: Record<string, Json>;

beforeAll(async () => {
  server = await startServer({ demoData: true });
  marina = await signIn(server, server.people.list()[0]);
  signInNewUser();
  const get = async (path: string) => (await marina.call('GET', path)).body;
  const { conversations } = await get('/conversations');
  const findChat = (matches: (chat: ConversationDetail) => unknown): ConversationDetail =>
    conversations.find(matches);
  const group = findChat(({ type, isChannel, isSaved }) => type === 'group' && !isChannel && !isSaved);
  const direct = findChat(({ type }) => type === 'direct');
  await marina.call('PATCH', `/conversations/${direct.id}/auto-delete`, { seconds: 3600 });
  const { messages } = await get(`/conversations/${group.id}/messages`);
  await marina.call('POST', `/conversations/${group.id}/pin`, { messageId: messages[0].id });
  await marina.call('PUT', `/conversations/${group.id}/messages/${messages[0].id}/reactions`, {
    emoji: '👍',
  });
  await marina.call('POST', `/conversations/${group.id}/read`, { messageId: messages[0].id });
  const notices = (await get(`/conversations/${direct.id}/messages`)).messages;
  records = {
    'direct chat': findChat(({ id }) => id === direct.id) as unknown as Json,
    group: (await get(`/conversations/${group.id}`)).conversation,
    message: (await get(`/conversations/${group.id}/messages`)).messages[0],
    notice: notices.find(({ contentKind }: MessageEnvelope) => contentKind === 'SYSTEM_NOTICE'),
    'read cursor': (await get(`/conversations/${group.id}/read-cursors`)).cursors.find(
      ({ userId }: MemberReadCursor) => userId === marina.id,
    ),
    contact: (await get('/contacts')).contacts[0],
    person: (await get('/auth/me')).user,
    space: (await get('/spaces'))[0],
  };
});
afterAll(() => server.close());

test.each<[string, Parser<unknown>, (record: never) => unknown]>([
  ['direct chat', parseChat, storeAndRenderChat],
  ['group', parseChat, storeAndRenderChat],
  ['message', parseEnvelope, storeAndRenderMessage],
  ['notice', parseEnvelope, storeAndRenderMessage],
  ['read cursor', parseMemberCursor, renderReceipt],
  ['contact', parseContact, storeAndRenderContact],
  ['person', parseSessionUser, storeAndRenderContact],
  ['space', parseSpace, (space: Space) => upsertLocalSpaces([space])],
])(
  'a %s with any invalid value can be stored and rendered, or is ignored',
  async (kind, parse, storeAndRender) => {
    const record = records[kind]!;
    expect(parse(record)).toEqual(record);
    await storeAndRender(record as never);
    for (const path of listFieldPaths(record)) {
      for (const value of INVALID_VALUES) {
        const description = `${path.join('.')}: ${JSON.stringify(value)}`;
        const result = parse(withInvalidValue(record, path, value));
        try {
          if (result) await storeAndRender(result as never);
        } catch (error) {
          throw new Error(`${description} — ${error}`);
        }
      }
    }
  },
);

const file = { attachmentId: 'f', keyB64: 'k', name: 'a', mime: 'audio/ogg', size: 1, plainSize: 1 };
const image = { u: 'https://media.example.com/a.gif', w: 1, h: 1, i: 'gifs:1' };

test.each<[string, Json]>([
  ['ATT1', { c: 'a', a: [{ ...file, kind: 'audio', waveform: [0.5], thumb: 'a' }] }],
  ['POLL1', { q: 'a', d: 'b', o: [{ t: 'c', i: file }], m: 1, n: 1 }],
  ['BOT1', { t: 'a', ik: [[{ t: 'b', u: 'https://a' }]], rk: { k: [[{ t: 'c', rc: 1 }]], p: 'd' } }],
  [
    'FEEDQ1',
    { t: 'a', q: { conversationId: 'c', messageId: 'm', authorId: 'a', snippet: 'b', image: file } },
  ],
  ['CONTACT1', { n: 'a', f: 'b', p: ['1'], e: ['c'], o: 'd', u: 'e', un: 'f' }],
  ['LOC1', { la: 1, lo: 2, a: 'a' }],
  ['STICKER1', { ...image, e: '👍', p: 'a', m: 'b' }],
  ['GIFLINK1', { ...image, t: 'a' }],
])('whatever another user puts into %s, lists and notifications have a text for it', (tag, content) => {
  for (const path of listFieldPaths(content)) {
    for (const value of INVALID_VALUES) {
      const text = ` ${tag} ${JSON.stringify(withInvalidValue(content, path, value))}`;
      const { title, body } = notificationTexts(text);
      expectRenderable(title, body, previewTextOf(text), contentFields(text).renderText);
    }
  }
});

test.each([
  ['message.ack', { conversationId: 'c', userId: 'u', state: 'READ' }, { sequence: 'abc' }],
  ['message.reaction_changed', { conversationId: 'c', messageId: 'm', userId: 'u' }, { emoji: 7 }],
  ['conversation.pin_changed', { conversationId: 'c' }, { pinnedMessages: 'none' }],
  ['presence.snapshot', {}, { onlineUserIds: {} }],
  ['an.unknown_event', {}, {}],
])('%s is ignored if its name is unknown or an essential value is invalid', (name, event, invalidFields) => {
  expect(parseServerEvent(name as never, { ...event, ...invalidFields })).toBeNull();
});
