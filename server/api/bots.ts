/** Bots from the user's side: their profiles, their buttons, and their inline results in other chats. */

import { randomUUID } from 'node:crypto';
import type { BotInfo } from '../../src/model/types/bots';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { flag, text } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { readButtons } from '../demo/bots/program.ts';
import { readMessageStub } from '../demo/stub-text.ts';
import {
  assertCanUseBot,
  type Bot,
  countUsers,
  findBotProgram,
  requireBot,
  requireNamedChat,
} from './bots-access.ts';
import { notifyGuestBot } from './bots-dispatch.ts';
import { requireChatAccess } from './chat-access.ts';
import { getSpaceRole } from './membership.ts';
import type { StoredMessage } from './messages-envelopes.ts';
import { requireVisibleMessage } from './messages-store.ts';

export const botRoutes = defineRoutes((api) => {
  api.get('/bot-platform/bots/by-user/:botUserId', ({ core, params }) => ({
    bot: describeBot(core, requireBot(core, params.botUserId)),
  }));

  // Writes the same block list as the general request; clients send both.
  api.post('/bot-platform/bots/by-user/:botUserId/block', ({ core, account, params, body }) => {
    const bot = requireBot(core, params.botUserId);
    const change = flag(body, 'blocked')
      ? 'INSERT OR IGNORE INTO blocks (userId, blockedId) VALUES (?, ?)'
      : 'DELETE FROM blocks WHERE userId = ? AND blockedId = ?';
    core.db.run(change, account.id, bot.id);
  });

  api.post('/bot-platform/callback', (context) => {
    const { core, account, body } = context;
    const chatAccess = requireNamedChat(context, body);
    const message = requireVisibleMessage(core, chatAccess, text(body, 'messageId'), {
      excludeDeleted: true,
    });
    const bot = requireBot(core, message.senderId ?? '');
    assertCanUseBot(core, account.id, bot.id, chatAccess.chat.spaceId);
    const data = text(body, 'data');
    const buttons = readMessageButtons(message).inline;
    if (!buttons.some((button) => 'd' in button && button.d === data)) throw fail(400, 'no such button');
    return { answer: findBotProgram(bot)?.onButtonTap?.(data) };
  });

  api.post('/bot-platform/inline/query', ({ core, account, body }) => {
    const bot = requireBot(core, text(body, 'botUserId'));
    text(body, 'chatType', { pattern: /^(private|group)$/ });
    const query = text(body, 'query', { min: 0, max: 1000 });
    assertCanUseBot(core, account.id, bot.id);
    const program = findBotProgram(bot);
    if (!program?.getInlineResults) throw fail(404, 'this bot does not support inline queries');
    return {
      queryId: randomUUID(),
      results: program.getInlineResults(query),
      placeholder: program.info?.inline?.placeholder,
    };
  });

  // The local server's bots ignore which result was chosen.
  api.post('/bot-platform/inline/chosen', () => undefined);

  api.post('/conversations/:id/invoke-bot', ({ core, account, params, body }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const message = requireVisibleMessage(core, chatAccess, text(body, 'messageId'), {
      excludeDeleted: true,
    });
    if (message.senderId !== account.id) throw fail(403, 'only for your own messages');
    const bot = requireBot(core, text(body, 'botUserId'));
    const { spaceId } = chatAccess.chat;
    const isInSpace = spaceId !== LEGACY_SPACE_ID && getSpaceRole(core, spaceId, bot.id);
    if (!isInSpace && !findBotProgram(bot)?.info?.guestEnabled)
      throw fail(403, 'this bot cannot be used as a guest');
    notifyGuestBot(core, message, bot);
  });
});

/** Returns the buttons of a message that the server can read. */
export function readMessageButtons({ conversationId, ciphertext }: StoredMessage) {
  return readButtons(ciphertext && readMessageStub(conversationId, ciphertext));
}

function describeBot(core: Core, bot: Bot): BotInfo {
  return {
    messengerUserId: bot.id,
    name: bot.displayName,
    username: bot.username,
    description: bot.bio ?? undefined,
    userCount: countUsers(core, bot.id),
    ...findBotProgram(bot)?.info,
  };
}
