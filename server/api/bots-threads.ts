/** Threads into which a user divides a chat with a bot. */
import { randomUUID } from 'node:crypto';
import type { BotThread } from '../../src/model/types/bots';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, nameText } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { findBotProgram, requireBot, requireBotChat } from './bots-access.ts';
import type { Chat } from './chats.ts';
import { DELETABLE_COLUMNS, type Deletable, deleteMessages } from './messages-store.ts';

export const BOT_TABLES = `
CREATE TABLE IF NOT EXISTS bot_threads (
  id TEXT PRIMARY KEY,
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  title TEXT NOT NULL,
  createdAt TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS bot_threads_chat ON bot_threads (conversationId, createdAt);
`;

const PATH = '/bot-platform/bots/by-user/:botUserId/threads';

export const botThreadRoutes = defineRoutes((api) => {
  api.get(PATH, (context) => {
    const chat = requireBotChat(context, context.query, context.params.botUserId);
    const threads = context.core.db.all<BotThread>(
      'SELECT id, title, createdAt FROM bot_threads WHERE conversationId = ? ORDER BY createdAt, rowid',
      chat.id,
    );
    return { threads };
  });

  api.post(PATH, (context) => {
    const { core, params, body } = context;
    const chat = requireBotChat(context, body, params.botUserId);
    const info = findBotProgram(requireBot(core, params.botUserId))?.info;
    if (!info?.threadsEnabled || info.usersCanCreateThreads === false)
      throw fail(403, 'users cannot create threads with this bot');
    const thread: BotThread = { id: randomUUID(), title: readTitle(body), createdAt: core.clock.iso() };
    core.db.run(
      'INSERT INTO bot_threads (id, conversationId, title, createdAt) VALUES (?, ?, ?, ?)',
      thread.id,
      chat.id,
      thread.title,
      thread.createdAt,
    );
    return { thread };
  });

  api.post(`${PATH}/:threadId/rename`, (context) => {
    const { core, params, body } = context;
    const chat = requireBotChat(context, body, params.botUserId);
    requireThread(core, chat, params.threadId);
    core.db.run('UPDATE bot_threads SET title = ? WHERE id = ?', readTitle(body), params.threadId);
    return { thread: requireThread(core, chat, params.threadId) };
  });

  api.post(`${PATH}/:threadId/delete`, (context) => {
    const { core, params, body } = context;
    const chat = requireBotChat(context, body, params.botUserId);
    requireThread(core, chat, params.threadId);
    const messages = core.db.all<Deletable>(
      `SELECT ${DELETABLE_COLUMNS} FROM messages
        WHERE conversationId = ? AND threadId = ? AND deletedAt IS NULL ORDER BY sequence`,
      chat.id,
      params.threadId,
    );
    core.db.transaction(() => {
      if (messages.length > 0) deleteMessages(core, chat, messages);
      core.db.run('DELETE FROM bot_threads WHERE id = ?', params.threadId);
    });
  });
});

const readTitle = (body: Fields) => nameText(body, 'title', 200);

function requireThread(core: Core, chat: Chat, threadId: string) {
  const thread = core.db.one<BotThread>(
    'SELECT id, title, createdAt FROM bot_threads WHERE id = ? AND conversationId = ?',
    threadId,
    chat.id,
  );
  if (!thread) throw fail(404, 'no such thread');
  return thread;
}
