/** The mini apps' side: their pages, and the requests these send to their bots. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { fail } from '../core/errors.ts';
import { text } from '../core/input.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';
import { assertCanUseBot } from './bots-access.ts';
import { createBotReplies } from './bots-replies.ts';
import { findChat } from './chats.ts';
import { endSession, verifyInitData } from './mini-apps-sessions.ts';

export const PAGE_PATH = '/apps/demo';

const FOLDER = path.join(import.meta.dirname, '../mini-apps');
const CONTENT_TYPES: Record<string, string> = {
  'index.html': 'text/html; charset=utf-8',
  'page.js': 'text/javascript; charset=utf-8',
  'page.css': 'text/css; charset=utf-8',
  'tides.json': 'application/json',
};

export const miniAppPageRoutes = defineRoutes((api) => {
  // Target of a link in the page. Redirects to the same page on the other origin, where it was not launched.
  api.get(
    `${PAGE_PATH}/elsewhere`,
    ({ core, headers }) => {
      const isThirdParty = core.thirdPartyAppsUrl().endsWith(`//${headers.host}`);
      const location = isThirdParty ? `${core.apiUrl()}${PAGE_PATH}/` : `${core.thirdPartyAppsUrl()}/`;
      return new FileResponse('text/plain', '', { status: 302, headers: { location } });
    },
    { isPlain: true },
  );

  api.get(
    `${PAGE_PATH}/:file`,
    ({ core, params }) => {
      const file = params.file || 'index.html';
      if (!Object.hasOwn(CONTENT_TYPES, file)) throw fail(404, 'no such page');
      return new FileResponse(CONTENT_TYPES[file]!, readFileSync(path.join(FOLDER, file)), {
        headers: {
          'cache-control': 'no-cache',
          'content-security-policy': `frame-ancestors ${core.clientOrigins.join(' ') || "'none'"}`,
        },
      });
    },
    { isPlain: true },
  );

  // The request needs no access token: signed launch data proves who opened the page.
  api.post(
    `${PAGE_PATH}/answer`,
    ({ core, body }) => {
      const session = verifyInitData(core, text(body, 'initData'));
      if (!session || session.answeredAt) throw fail(403, 'unknown or expired launch data');
      const chat = session.conversationId && findChat(core, session.conversationId);
      if (chat) {
        assertCanUseBot(core, session.userId, session.botId, chat.spaceId);
        createBotReplies(core, session.botId, { chat, threadId: null }).send(
          'Ответ из мини-приложения получен ✅',
        );
      }
      endSession(core, session);
    },
    { noToken: true },
  );
});
