/**
 * Replaces the GIF service and the animated emoji service. GIFs have fictitious URLs on the GIF hosts, and
 * this server returns its own images for them. No external host is ever contacted.
 */
import { createReadStream, readFileSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { LOCAL_SERVER_VALUES } from '../../src/local-server-values.ts';
import { fail } from '../core/errors.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';

const FOLDER = path.join(import.meta.dirname, '../demo/animated');
const HOSTS: string[] = (process.env.EXPO_PUBLIC_GIF_HOSTS || LOCAL_SERVER_VALUES.gifHosts).split(',');
const PAGE_SIZE = 12;

interface Gif {
  file: string;
  title: string;
  words: string;
  width: number;
  height: number;
}

const { gifs, emoji }: { gifs: Gif[]; emoji: Gif[] } = JSON.parse(
  readFileSync(path.join(FOLDER, 'index.json'), 'utf8'),
);

export const gifRoutes = defineRoutes((api) => {
  api.get('/gifs/search', ({ query }) => createPage(searchGifs(gifs, query.q), query.pos));
  api.get('/gifs/featured', ({ query }) => createPage(gifs, query.pos));
  api.get('/gifs/stickers', ({ query }) => createPage(searchGifs(emoji, query.q), query.pos));

  api.get(
    '/gifs/media',
    ({ query }) => {
      const { protocol, host = '', pathname = '' } = URL.parse(query.u ?? '') ?? {};
      const isGifHost = HOSTS.some((gifHost) => host === gifHost || host.endsWith(`.${gifHost}`));
      if (protocol !== 'https:' || !isGifHost) throw fail(403, 'not an address of the GIF service');
      return createImageResponse([...gifs, ...emoji].find(({ file }) => `/${file}` === pathname)?.file);
    },
    { isPlain: true },
  );

  api.get(
    '/emoji/:code/512.webp',
    ({ params }) => createImageResponse(emoji.find(({ file }) => file === `emoji/${params.code}.webp`)?.file),
    { isPlain: true },
  );
  api.get(
    '/emoji/:code/lottie.json',
    ({ params }) => {
      const file = ANIMATIONS[params.code];
      if (!file) throw fail(404, 'no such animation');
      return new FileResponse('application/json', gunzipSync(readFileSync(path.join(FOLDER, file))));
    },
    { isPlain: true },
  );
});

/** By the emoji's code points. */
const ANIMATIONS: Record<string, string | undefined> = {
  '2764_fe0f': 'stickers/heart.tgs',
  '2b50': 'stickers/star.tgs',
  '1f47b': 'stickers/ghost.tgs',
};

/** Every word of the query must be the beginning of one of the GIF's words. */
function searchGifs(all: Gif[], query = '') {
  const queryWords = query.toLowerCase().split(/\s+/).filter(Boolean);
  return all.filter(({ title, words }) => {
    const gifWords = `${title} ${words}`.toLowerCase().split(' ');
    return queryWords.every((queryWord) => gifWords.some((word) => word.startsWith(queryWord)));
  });
}

function createPage(found: Gif[], position = '0') {
  const start = /^\d{1,9}$/.test(position) ? Number(position) : 0;
  const next = start + PAGE_SIZE;
  return {
    results: found.slice(start, next).map(({ file, title, width, height }) => {
      const url = `https://${HOSTS[0]}/${file}`;
      return { id: file, title, previewUrl: url, gifUrl: url, width, height };
    }),
    next: next < found.length ? String(next) : null,
  };
}

function createImageResponse(file: string | undefined) {
  if (!file) throw fail(404, 'no such image');
  const headers = { 'Cache-Control': 'public, max-age=86400' };
  return new FileResponse('image/webp', createReadStream(path.join(FOLDER, file)), { headers });
}
