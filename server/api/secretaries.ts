/** Which bots reply on behalf of a user, and where. */
import type { SecretaryRule } from '../../src/model/types/bots';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, flag, optionalText, records } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { findBotProgram } from './bots-access.ts';
import { type Chat, getPartnerId } from './chats.ts';

export const SECRETARY_TABLES = `
CREATE TABLE IF NOT EXISTS secretaries (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  paused INTEGER NOT NULL,
  rules TEXT NOT NULL                      -- JSON list
) WITHOUT ROWID;
`;

type Rule = Partial<SecretaryRule>;

export const secretaryRoutes = defineRoutes((api) => {
  api.get('/secretaries', ({ core, account }) => describeSettings(core, account.id));

  api.put('/secretaries', ({ core, account, body }) => {
    const startedIds = listStartedAssistants(core, account.id);
    const rules = records(body, 'rules', 1000).map(readRule);
    if (rules.some(({ botUserId }) => botUserId && !startedIds.includes(botUserId))) {
      throw fail(400, 'not an assistant that this account has started');
    }
    core.db.run(
      'INSERT OR REPLACE INTO secretaries (userId, paused, rules) VALUES (?, ?, ?)',
      account.id,
      flag(body, 'paused'),
      JSON.stringify(rules),
    );
    return describeSettings(core, account.id);
  });
});

function readRule(fields: Fields): Rule {
  const readId = (name: keyof Rule) => optionalText(fields, name, { max: 100 }) || undefined;
  return {
    botUserId: readId('botUserId'),
    spaceId: readId('spaceId'),
    conversationId: readId('conversationId'),
  };
}

function describeSettings(core: Core, userId: string) {
  const row = core.db.one<{ paused: 0 | 1; rules: string }>(
    'SELECT paused, rules FROM secretaries WHERE userId = ?',
    userId,
  );
  return {
    paused: row?.paused === 1,
    rules: row ? JSON.parse(row.rules) : [],
    botUserIds: listStartedAssistants(core, userId),
  };
}

/** Includes bots whose chat was deleted since, with its messages: rules chosen for them still apply. */
function listStartedAssistants(core: Core, userId: string) {
  const bots = core.db.all<{ id: string }>(
    `SELECT id FROM accounts WHERE isBot = 1 AND deletedAt IS NULL AND EXISTS
       (SELECT 1 FROM conversations chat WHERE kind = 'direct' AND lastSequence IS NOT NULL
         AND ? IN (chat.createdBy, chat.partnerId) AND accounts.id IN (chat.createdBy, chat.partnerId))
      ORDER BY createdAt`,
    userId,
  );
  return bots.map(({ id }) => id).filter((id) => findBotProgram(findAccount(core, id)!)?.replyForUser);
}

/** Returns the recipients of a message for whom a bot replies. */
export function listAssistants(core: Core, chat: Chat, senderId: string) {
  const isBetweenPeople =
    chat.kind === 'direct' && !findAccount(core, getPartnerId(chat, senderId) ?? '')?.isBot;
  if (!isBetweenPeople && chat.kind !== 'group') return [];
  const settings = core.db.all<{ userId: string; rules: string }>(
    `SELECT userId, rules FROM secretaries JOIN conversation_members USING (userId)
      WHERE conversationId = ? AND leftAt IS NULL AND userId <> ? AND paused = 0`,
    chat.id,
    senderId,
  );
  return settings.flatMap(({ userId, rules }) => {
    const botId = findRule(JSON.parse(rules), chat)?.botUserId;
    return botId ? [{ userId, botId }] : [];
  });
}

/** The most specific rule applies, even if it says that no one replies. */
function findRule(rules: Rule[], chat: Chat) {
  return (
    rules.find(({ conversationId }) => conversationId === chat.id) ??
    rules.find(({ conversationId, spaceId }) => !conversationId && spaceId === chat.spaceId) ??
    rules.find(({ conversationId, spaceId }) => !conversationId && !spaceId)
  );
}
