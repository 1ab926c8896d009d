/** Which bots exist, and who may use them where. */
import { type Account, findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, text } from '../core/input.ts';
import { BOT_PROGRAMS } from '../demo/bots/index.ts';
import { requireChatAccess } from './chat-access.ts';
import { getHidingDeviceId, getPartnerId } from './chats.ts';
import { canReach } from './parental-rules.ts';
import { hasBlocked } from './people-summaries.ts';

export type Bot = Pick<Account, 'id' | 'username' | 'displayName' | 'bio'>;

export function requireBot(core: Core, userId: string): Bot {
  const bot = findAccount(core, userId);
  if (!bot?.isBot) throw fail(404, 'no such bot');
  return bot;
}

export function findBotProgram({ username }: Bot) {
  return BOT_PROGRAMS.get(username);
}

/** Returns how many users have a chat with the bot. */
export function countUsers(core: Core, botId: string) {
  return core.db.one<{ count: number }>(
    `SELECT count(*) AS count FROM conversation_members JOIN conversations ON conversations.id = conversationId
      WHERE userId = ? AND kind = 'direct'`,
    botId,
  )!.count;
}

/** Throws unless the user may use the bot in this space, or in any shared space if none is given. */
export function assertCanUseBot(core: Core, userId: string, botId: string, spaceId?: string) {
  if (hasBlocked(core, userId, botId)) throw fail(403, 'YOU_BLOCKED_USER');
  const spaceIds = spaceId ? [spaceId] : listSharedSpaceIds(core, userId, botId);
  if (spaceIds.length === 0) throw fail(403, 'BOT_ACCESS_CLOSED');
  if (!canReachBotIn(core, userId, botId, spaceIds)) throw fail(403, 'PARENTAL_SPACE_RESTRICTED');
}

/**
 * Returns whether the user may reach the bot in any space shown on the device, even if they have blocked it.
 */
export const canUseBot = (core: Core, userId: string, botId: string, deviceId: string | null) =>
  canReachBotIn(core, userId, botId, listSharedSpaceIds(core, userId, botId, deviceId));

const canReachBotIn = (core: Core, userId: string, botId: string, spaceIds: string[]) =>
  spaceIds.some((id) => canReach(core, 'messages', userId, botId, id));

/** With `deviceId`, excludes spaces hidden on that device. */
export function listSharedSpaceIds(
  core: Core,
  userId: string,
  botId: string,
  deviceId: string | null = null,
) {
  return core.db
    .all<{ spaceId: string }>(
      `SELECT own.spaceId FROM space_members own JOIN space_members bot USING (spaceId)
        WHERE own.userId = ? AND bot.userId = ?
          AND own.spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?) ORDER BY own.position`,
      userId,
      botId,
      getHidingDeviceId(core, deviceId),
    )
    .map((row) => row.spaceId);
}

interface RequestContext {
  core: Core;
  account: Account;
  deviceId: string | null;
}

/** For requests that name their chat in a field instead of the path. */
export function requireNamedChat({ core, account, deviceId }: RequestContext, fields: Fields) {
  const chatId = text(fields, 'chatId', { max: 100 });
  if (deviceId && core.directory.isHiddenOn(deviceId, chatId)) throw fail(404, 'no such chat');
  return requireChatAccess(core, chatId, account.id);
}

export function requireBotChat(context: RequestContext, fields: Fields, botId: string) {
  const { chat } = requireNamedChat(context, fields);
  if (chat.kind !== 'direct' || getPartnerId(chat, context.account.id) !== botId)
    throw fail(404, 'no such chat');
  return chat;
}
