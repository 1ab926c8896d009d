/**
 * A server with a user who has a thousand chats and fifty thousand messages, and the database of a device
 * that has synced them all. Takes only seconds to create, because it writes to the tables directly instead of
 * through the API.
 */

import { randomUUID } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import {
  bumpInboxRevision,
  createChat,
  findChat,
  getOrCreateChat,
  insertMember,
} from '../server/api/chats.ts';
import { joinSpace } from '../server/api/membership.ts';
import type { StoredMessage } from '../server/api/messages-envelopes.ts';
import { createServer, type LocalServer } from '../server/create-server.ts';
import type { Person } from '../server/demo/demo-people.ts';
import { groupStub, messageStub, spaceStub } from '../server/demo/stub-text.ts';
import { LEGACY_SPACE_ID } from '../src/model/types/spaces.ts';
import { AppClient } from '../tests/helpers/app-client.ts';

const CHATS = 1000;
const MESSAGES = 50_000;
const LONG_CHAT_MESSAGES = 10_000;
const SHORT_CHAT_MESSAGES = 100;
const OTHER_CHAT_MESSAGES = Math.floor((MESSAGES - LONG_CHAT_MESSAGES - SHORT_CHAT_MESSAGES) / (CHATS - 2));

const CHAT_SEEDS = [
  ...Array.from({ length: CHATS - 2 }, (_, index) => ({
    title: `Чат ${String(index + 1).padStart(4, '0')}`,
    messageCount: OTHER_CHAT_MESSAGES,
  })),
  { title: 'Короткий чат', messageCount: SHORT_CHAT_MESSAGES },
  { title: 'Длинный чат', messageCount: LONG_CHAT_MESSAGES },
];

export interface SeededChat {
  id: string;
  title: string;
  /** Number of messages; the newest one reads `getMessageText(chat, messageCount)`. */
  messageCount: number;
}

export const getMessageText = (chat: SeededChat, number: number) => `${chat.title}: сообщение ${number}.`;

export type World = Awaited<ReturnType<typeof createWorld>>;

/** `clientFile` is the app without its screens, bundled into one file. */
export async function createWorld(apiPort: number, pageUrl: string, clientFile: string) {
  const server = await createServer({
    apiPort,
    controlPort: apiPort + 1,
    clientOrigins: [pageUrl],
    demoData: false,
  });
  const [reader, friend, writer] = await Promise.all(
    ['reader', 'friend', 'writer'].map((username) => server.createAccount({ username })),
  );
  const people = { reader: reader!, friend: friend!, writer: writer! };
  const firstChatAt = Date.now() - CHATS * 60_000;
  const chats = server.core.db.transaction(() =>
    CHAT_SEEDS.map(({ title, messageCount }, index) => {
      const chat = createGroup(server, people, title);
      addMessages(server, chat, people.writer, messageCount, firstChatAt + index * 60_000);
      return chat;
    }),
  );
  const { id } = getOrCreateChat(
    server.core,
    'direct',
    LEGACY_SPACE_ID,
    people.friend.userId,
    people.reader.userId,
  );
  const friendChat: SeededChat = { id, title: people.friend.displayName, messageCount: 0 };
  addMessages(server, friendChat, people.friend, 20, Date.now());
  markAllRead(server);
  return {
    server,
    clientFile,
    ...people,
    /** Oldest first. */
    chats,
    /** The direct chat with the friend, at the top of the list. */
    friendChat,
    longChat: chats.at(-1)!,
    shortChat: chats.at(-2)!,
    device: await createDeviceDatabase({ server, clientFile }, people.reader, [...chats, friendChat]),
    /** Adds messages while the app is closed: `count` in total, spread over the given chats. */
    addMessagesWhileClosed(count: number, targetChats: SeededChat[]) {
      server.core.db.transaction(() => {
        for (const chat of targetChats)
          addMessages(server, chat, people.writer, count / targetChats.length, Date.now());
      });
    },
  };
}

function markAllRead({ core }: LocalServer) {
  core.db.run(
    `UPDATE conversation_members SET unreadCount = 0, readAt = ?,
       lastReadSequence = (SELECT lastSequence FROM conversations WHERE id = conversationId)`,
    new Date().toISOString(),
  );
}

let echoBotAccount: Promise<Person> | null = null;

/** Returns the demo bot that has a mini app and threads. The first call creates it. */
export function getEchoBot({ server }: World): Promise<Person> {
  echoBotAccount ??= server.createAccount({ username: 'echo_demo_bot', displayName: 'Эхо', bot: {} });
  return echoBotAccount;
}

/** Creates another user, with a long bot chat whose messages alternate between the threads. */
export async function createBotReader(world: World, threadTitles: string[]) {
  const { server } = world;
  const { core } = server;
  const bot = await getEchoBot(world);
  const reader = await server.createAccount();
  const { id } = getOrCreateChat(core, 'direct', LEGACY_SPACE_ID, bot.userId, reader.userId);
  const chat: SeededChat = { id, title: bot.displayName, messageCount: 0 };
  core.db.transaction(() => {
    const threadIds = threadTitles.map((title) => {
      const threadId = randomUUID();
      core.db.run(
        'INSERT INTO bot_threads (id, conversationId, title, createdAt) VALUES (?, ?, ?, ?)',
        threadId,
        id,
        title,
        core.clock.iso(),
      );
      return threadId;
    });
    addMessages(
      server,
      chat,
      bot,
      LONG_CHAT_MESSAGES,
      Date.now() - LONG_CHAT_MESSAGES,
      (number) => threadIds[number % threadTitles.length]!,
    );
  });
  markAllRead(server);
  return { reader, chat, device: await createDeviceDatabase(world, reader, [chat]) };
}

function addSpace({ core }: LocalServer, name: string, people: Person[]): string {
  const id = randomUUID();
  core.db.run(
    `INSERT INTO spaces (id, nameCiphertext, nameCryptoFormat, createdAt) VALUES (?, ?, 'STUB_V1', ?)`,
    id,
    spaceStub(id, name),
    core.clock.iso(),
  );
  for (const { userId, displayName } of people) joinSpace(core, id, { id: userId, displayName, isBot: 0 });
  return id;
}

/**
 * Creates another user with a separate space of `chatCount` chats, 100 messages each, and the database of
 * their device.
 */
export async function createSpaceReader(world: World, chatCount: number) {
  const { server, writer } = world;
  const reader = await server.createAccount();
  const { spaceId, chats } = server.core.db.transaction(() => {
    const spaceId = addSpace(server, 'Студия', [reader, writer]);
    const chats = Array.from({ length: chatCount }, (_, index) => {
      const chat = createGroup(server, { reader, writer }, `Комната ${index + 1}`, spaceId);
      addMessages(server, chat, writer, 100, Date.now());
      return chat;
    });
    return { spaceId, chats };
  });
  return { reader, spaceId, device: await createDeviceDatabase(world, reader, chats) };
}

function createGroup(
  { core }: LocalServer,
  people: Record<'reader' | 'writer', Person>,
  title: string,
  spaceId = LEGACY_SPACE_ID,
): SeededChat {
  const chat = createChat(core, { kind: 'group', spaceId, createdBy: people.writer.userId });
  core.db.run(
    `UPDATE conversations SET titleCiphertext = ?, metadataCryptoFormat = 'STUB_V1', metadataVersion = 1
      WHERE id = ?`,
    groupStub(chat.id, 1, title),
    chat.id,
  );
  insertMember(core, chat, people.writer.userId, 'OWNER');
  insertMember(core, chat, people.reader.userId, 'MEMBER');
  return { id: chat.id, title, messageCount: 0 };
}

function addMessages(
  { core }: LocalServer,
  chat: SeededChat,
  writer: Person,
  count: number,
  firstSentAt: number,
  getThreadId: (number: number) => string | null = () => null,
) {
  let lastSequence = findChat(core, chat.id)!.lastSequence;
  for (let index = 0; index < count; index += 1) {
    chat.messageCount += 1;
    lastSequence = core.db.run(
      `INSERT INTO messages (id, conversationId, prevSequence, senderId, clientMessageId, contentKind, cryptoFormat,
         ciphertext, groupStateVersionSnapshot, createdAt, threadId)
        VALUES (?, ?, ?, ?, ?, 'STANDARD', 'STUB_V1', ?, 1, ?, ?)`,
      randomUUID(),
      chat.id,
      lastSequence,
      writer.userId,
      randomUUID(),
      messageStub(chat.id, getMessageText(chat, chat.messageCount)),
      new Date(firstSentAt + index).toISOString(),
      getThreadId(chat.messageCount),
    ).lastInsertRowid;
  }
  core.db.run('UPDATE conversations SET lastSequence = ? WHERE id = ?', lastSequence, chat.id);
  core.db.run(
    'UPDATE conversation_members SET hidden = 0, unreadCount = unreadCount + ? WHERE conversationId = ? AND userId <> ?',
    count,
    chat.id,
    writer.userId,
  );
  bumpInboxRevision(core, { id: chat.id, kind: 'group' });
}

/** Signs in and loads the chat list with the app in a Node process, then adds all histories. */
async function createDeviceDatabase(
  { server, clientFile }: { server: LocalServer; clientFile: string },
  reader: Person,
  chats: SeededChat[],
) {
  const client = await AppClient.start(clientFile, server.url);
  try {
    await client.signIn(reader.email, reader.password!);
    // Without a write-ahead log, the database is a single file.
    await client.run(async ({ database }) => (await database()).exec('PRAGMA journal_mode = DELETE'));
    await client.kill();
    const name = readdirSync(client.folder).find((file) => file.includes(reader.userId))!;
    const file = path.join(client.folder, name);
    const device = new DatabaseSync(file);
    device.exec('BEGIN');
    copyHistories(server, device, chats);
    device.exec('COMMIT');
    device.close();
    return { name, image: readFileSync(file) };
  } finally {
    await client.close();
  }
}

function copyHistories({ core }: LocalServer, device: DatabaseSync, chats: SeededChat[]) {
  const addMessage = device.prepare(
    `INSERT OR REPLACE INTO local_messages (messageId, conversationId, sequence, prevSequence, senderId,
       clientMessageId, contentKind, cryptoFormat, ciphertext, groupStateVersionSnapshot, createdAt, threadId,
       deliveryState)
      VALUES (?, ?, ?, ?, ?, ?, 'STANDARD', 'STUB_V1', ?, 1, ?, ?, 'READ')`,
  );
  const addDecryptedText = device.prepare(
    `INSERT OR REPLACE INTO local_message_views (messageId, conversationId, renderText, decodeStatus, decodedAt)
      VALUES (?, ?, ?, 'decoded', ?)`,
  );
  const setSyncState = device.prepare(
    `INSERT OR REPLACE INTO conversation_sync_state (conversationId, newestSequence, oldestSequence, hasMoreHistory,
       lastSyncedAt, changeRevision) VALUES (?, ?, ?, 0, ?, '0')`,
  );
  for (const chat of chats) {
    const messages = core.db.all<StoredMessage>(
      'SELECT * FROM messages WHERE conversationId = ? ORDER BY sequence',
      chat.id,
    );
    for (const [index, message] of messages.entries()) {
      const { id, sequence, prevSequence, senderId, clientMessageId, ciphertext, createdAt, threadId } =
        message;
      const previousSequence = prevSequence && String(prevSequence);
      addMessage.run(
        id,
        chat.id,
        String(sequence),
        previousSequence,
        senderId,
        clientMessageId,
        ciphertext,
        createdAt,
        threadId,
      );
      addDecryptedText.run(id, chat.id, getMessageText(chat, index + 1), createdAt);
    }
    const newestAndOldest = [messages.at(-1)!, messages[0]!].map(({ sequence }) => String(sequence));
    setSyncState.run(chat.id, ...newestAndOldest, new Date().toISOString());
  }
}
