/** Previews for a few fictitious URLs. The local server never fetches URLs that users type. */
import { createReadStream } from 'node:fs';
import path from 'node:path';
import { fail } from '../core/errors.ts';
import { text } from '../core/input.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';

const IMAGE_FOLDER = path.join(import.meta.dirname, '../demo/files');

interface Preview {
  title?: string;
  description?: string;
  siteName?: string;
  videoProvider?: string;
  /** File name in IMAGE_FOLDER. */
  image?: string;
}

const PREVIEWS: Record<string, Preview | undefined> = {
  'example.com/karelia': {
    title: 'Три дня вдоль карельских озёр',
    description: 'Маршрут на 34 километра: где свернуть, где ночевать и откуда видно закат.',
    siteName: 'Тропы рядом',
    image: 'zakat.jpg',
  },
  'example.com/lake': {
    title: 'База «Тихий берег»',
    description: 'Домики и места для палаток у самой воды. Лодки, баня, электричка в пяти километрах.',
    siteName: 'Тихий берег',
    image: 'polden.jpg',
  },
  'example.com/video': {
    title: 'Туман над озером за одну минуту',
    siteName: 'Тропы рядом',
    videoProvider: 'example',
    image: 'utro.jpg',
  },
  'example.com/text': { description: 'Страница без заголовка и картинки.' },
};

export const linkPreviewRoutes = defineRoutes((api) => {
  api.get('/link-previews', ({ core, query }) => {
    const address = text(query, 'url', { max: 5000 });
    const { host, pathname } = URL.parse(address) ?? {};
    const { image, ...preview } = PREVIEWS[`${host}${pathname}`] ?? {};
    return { ...preview, ...(image ? { imageUrl: `${core.apiUrl()}/link-previews/${image}` } : {}) };
  });

  api.get(
    '/link-previews/:image',
    ({ params }) => {
      if (!Object.values(PREVIEWS).some((preview) => preview?.image === params.image)) {
        throw fail(404, 'no such image');
      }
      const headers = { 'Cache-Control': 'public, max-age=86400' };
      return new FileResponse('image/jpeg', createReadStream(path.join(IMAGE_FOLDER, params.image)), {
        headers,
      });
    },
    { isPlain: true },
  );
});
