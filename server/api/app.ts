/** Small endpoints of the app itself: version, feedback, avatars, and the information site's pages. */
import type { InfoPage } from '../../src/model/types/info-pages';
import { fail } from '../core/errors.ts';
import { integer, optionalText } from '../core/input.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';

export const appRoutes = defineRoutes((api) => {
  api.get(
    '/app-version',
    ({ core }) => ({
      version: core.switches.appVersion,
      ...(core.switches.desktopUrl ? { desktopUrl: core.switches.desktopUrl } : {}),
    }),
    { noToken: true },
  );

  api.get('/app-feedback/status', ({ core, account }) => ({
    submitted: !!core.db.one('SELECT 1 FROM app_feedback WHERE userId = ?', account.id),
  }));

  api.post('/app-feedback', ({ core, account, body }) => {
    const { rating: _rating, text: _text, ...details } = body;
    core.db.run(
      'INSERT OR REPLACE INTO app_feedback (userId, rating, text, details, createdAt) VALUES (?, ?, ?, ?, ?)',
      account.id,
      integer(body, 'rating', { min: 1, max: 5 }),
      optionalText(body, 'text', { max: 10_000 }),
      JSON.stringify(details).slice(0, 2000),
      core.clock.iso(),
    );
  });

  // Avatars are loaded by plain image elements, which send no token: the key in the URL grants access.
  api.get(
    '/avatars/:key',
    ({ core, params }) => {
      const row = core.db.one<{ avatar: string }>(
        'SELECT avatar FROM accounts WHERE avatarKey = ?',
        params.key,
      );
      const [, type, data] = row?.avatar.match(/^data:(image\/(?:jpeg|png|webp|gif));base64,(.+)$/s) ?? [];
      if (!type || !data) throw fail(404, 'no such image');
      return new FileResponse(type, Buffer.from(data, 'base64'), {
        headers: { 'Cache-Control': 'private, max-age=31536000, immutable' },
      });
    },
    { noToken: true },
  );

  api.get(
    '/info/:page',
    ({ params }) => {
      const title = INFO_PAGES.get(params.page);
      if (!title) throw fail(404, 'no such page');
      return new FileResponse(
        'text/html; charset=utf-8',
        `<!doctype html><html lang="ru"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title>
<body style="max-width:40rem;margin:3rem auto;padding:0 1rem;font:1rem/1.5 system-ui">
<h1>${title}</h1><p>Это локальный сервер для разработки: данные остаются на этом компьютере.</p>`,
      );
    },
    { noToken: true },
  );
});

const INFO_PAGES = new Map(
  Object.entries({
    'privacy.html': 'Политика конфиденциальности',
    'terms.html': 'Условия использования',
    'faq.html': 'Вопросы и ответы',
    'miniapp-terms.html': 'Условия для мини-приложений',
  } satisfies Record<InfoPage, string>),
);
