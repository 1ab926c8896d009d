/** Mini apps: opening a bot's page, and the data the page sends and stores. */
import type { MiniAppLaunchRequest, OpenedMiniApp } from '../../src/model/types/bots';
import type { Account } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, integer, optionalText, record, text, texts } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { readMessageButtons } from './bots.ts';
import { assertCanUseBot, type Bot, findBotProgram, requireBot, requireNamedChat } from './bots-access.ts';
import { createBotReplies } from './bots-replies.ts';
import type { ChatAccess } from './chat-access.ts';
import { findChat } from './chats.ts';
import { requireVisibleMessage } from './messages-store.ts';
import { PAGE_PATH } from './mini-apps-pages.ts';
import { findSession, signInitData, startSession, waitForSessionEnd } from './mini-apps-sessions.ts';

const MAX_VALUES = 1024;
const MAX_VALUE_LENGTH = 4096;
const VALUE_NAME_PATTERN = /^[A-Za-z0-9_-]{1,128}$/;

export const miniAppRoutes = defineRoutes((api) => {
  api.post('/bot-platform/web-app/open', (context) => {
    const { core, account, body } = context;
    const bot = requireBot(core, text(body, 'botUserId'));
    const source = text(body, 'source', { pattern: /^(main|menu|inline|keyboard|link)$/ });
    const chatAccess = body.chatId ? requireNamedChat(context, body) : undefined;
    assertCanUseBot(core, account.id, bot.id);
    const name = source === 'link' ? 'main' : readAppName(core, source, bot, chatAccess, body);
    return openApp(core, account, bot, {
      name,
      source: source as MiniAppLaunchRequest['source'],
      conversationId: chatAccess?.chat.id ?? null,
      startParam: optionalText(body, 'startParam', { max: 512 }) || undefined,
    });
  });

  api.post('/bot-platform/web-app/data', ({ core, account, body }) => {
    const session = requireOwnSession(core, account, text(body, 'sessionId'));
    const data = text(body, 'data', { min: 0, max: MAX_VALUE_LENGTH });
    if (session.source !== 'keyboard') throw fail(403, 'only apps opened from the keyboard can send data');
    const chat = session.conversationId && findChat(core, session.conversationId);
    if (!chat) throw fail(404, 'no such chat');
    assertCanUseBot(core, account.id, session.botId, chat.spaceId);
    const replies = createBotReplies(core, session.botId, { chat, threadId: null });
    findBotProgram(requireBot(core, session.botId))?.onAppData?.(data, replies);
  });

  api.get('/bot-platform/web-app/:sessionId/status', async ({ core, account, params }) => ({
    answered: await waitForSessionEnd(core, requireOwnSession(core, account, params.sessionId)),
  }));

  api.post('/bot-platform/web-app/storage', ({ core, account, body }) => {
    const bot = requireBot(core, text(body, 'botUserId'));
    const method = text(body, 'method');
    if (!Object.hasOwn(STORAGE_METHODS, method)) throw fail(400, 'no such method');
    assertCanUseBot(core, account.id, bot.id);
    return { result: STORAGE_METHODS[method]!(core, [account.id, bot.id], record(body, 'params')) };
  });
});

function requireOwnSession(core: Core, account: Account, id: string) {
  const session = findSession(core, 'id', id);
  if (session?.userId !== account.id) throw fail(404, 'no such session');
  return session;
}

/** Returns which of the bot's apps to open. Buttons in messages contain its name. */
function readAppName(core: Core, source: string, bot: Bot, chatAccess: ChatAccess | undefined, body: Fields) {
  if (source === 'main' || source === 'menu') return source;
  if (!chatAccess) throw fail(400, 'bad or missing field: chatId');
  const message = requireVisibleMessage(core, chatAccess, text(body, 'messageId'), { excludeDeleted: true });
  if (message.senderId !== bot.id) throw fail(403, 'not a button of this bot');
  const { inline, reply } = readMessageButtons(message);
  const button = (source === 'inline' ? inline : reply)[integer(body, 'buttonIndex')];
  if (typeof button !== 'object' || !('w' in button)) throw fail(400, 'this button does not open an app');
  return button.w;
}

interface Launch extends Pick<MiniAppLaunchRequest, 'source' | 'startParam'> {
  name: string;
  conversationId: string | null;
}

function openApp(core: Core, account: Account, bot: Bot, launch: Launch): OpenedMiniApp {
  const { name, source, conversationId, startParam } = launch;
  const program = findBotProgram(bot);
  const page = program?.apps && Object.hasOwn(program.apps, name) && program.apps[name];
  if (!page) throw fail(404, 'this bot has no such app');
  const session = startSession(core, { userId: account.id, botId: bot.id, source, conversationId });
  const host = page.origin === 'api' ? PAGE_PATH : core.thirdPartyAppsUrl();
  return {
    sessionId: session.id,
    url: `${host}/?bot=${encodeURIComponent(bot.username)}`,
    mode: page.mode,
    initData: signInitData(core, session, account, startParam),
    startParam,
    launchScreen: page.launchScreen ?? null,
    bot: {
      messengerUserId: bot.id,
      name: bot.displayName,
      username: bot.username,
      privacyPolicyUrl: program.info?.privacyPolicyUrl,
      offlineCache: page.offlineCache === true,
    },
  };
}

type Owner = [userId: string, botId: string];

/** Methods and parameters by the names that mini apps use. */
const STORAGE_METHODS: Record<string, (core: Core, owner: Owner, params: Fields) => unknown> = {
  saveStorageValue(core, owner, params) {
    const name = text(params, 'key', { pattern: VALUE_NAME_PATTERN });
    const value = text(params, 'value', { min: 0, max: MAX_VALUE_LENGTH });
    const others = listStorageKeys(core, owner).filter((other) => other !== name);
    if (others.length >= MAX_VALUES) throw fail(400, 'too many values');
    core.db.run(
      'INSERT OR REPLACE INTO mini_app_values (userId, botId, name, value) VALUES (?, ?, ?, ?)',
      ...owner,
      name,
      value,
    );
    return true;
  },
  getStorageValues(core, owner, params) {
    const values = core.db.all<{ name: string; value: string }>(
      'SELECT name, value FROM mini_app_values WHERE userId = ? AND botId = ?',
      ...owner,
    );
    const stored = new Map(values.map(({ name, value }) => [name, value]));
    return Object.fromEntries(
      texts(params, 'keys', MAX_VALUES).map((name) => [name, stored.get(name) ?? '']),
    );
  },
  deleteStorageValues(core, owner, params) {
    core.db.run(
      `DELETE FROM mini_app_values WHERE userId = ? AND botId = ? AND name IN (SELECT value FROM json_each(?))`,
      ...owner,
      JSON.stringify(texts(params, 'keys', MAX_VALUES)),
    );
    return true;
  },
  getStorageKeys: listStorageKeys,
};

function listStorageKeys(core: Core, owner: Owner) {
  return core.db
    .all<{ name: string }>(
      'SELECT name FROM mini_app_values WHERE userId = ? AND botId = ? ORDER BY name',
      ...owner,
    )
    .map(({ name }) => name);
}
