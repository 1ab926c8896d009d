/**
 * Stands in for the maps service: images, the script of interactive maps and their pages, for a town that
 * does not exist.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import { yandexMapHtml } from '../../src/model/map-page.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, integer } from '../core/input.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';
import { addressOf, cornerAround, drawTown, type Place, toMetres } from '../maps/town.ts';

const TILE_PIXELS = 256;
const HTML = 'text/html; charset=utf-8';
const MAX_ZOOM = 21;

export const mapRoutes = defineRoutes((api) => {
  const isPlain = { isPlain: true } as const;

  // An image with a marker, displayed in message bubbles at half its size.
  api.get(
    '/maps/1.x/',
    ({ query }) => {
      const [width = 0, height = 0] = (query.size ?? '').split(',').map(Number);
      for (const pixels of [width, height]) integer({ size: pixels }, 'size', { min: 1, max: 650 });
      const place = readPoint(query, 'll');
      const zoom = integer(query, 'z', { max: MAX_ZOOM });
      const marker = query.pt ? readPoint(query, 'pt') : undefined;
      return answer(
        drawTown({ ...cornerAround(place, zoom, width, height), width, height, lineScale: 2, marker }),
      );
    },
    isPlain,
  );

  api.get(
    '/maps/tile/:z/:x/:y',
    ({ params }) => {
      const zoom = integer(params, 'z', { max: MAX_ZOOM });
      const [column, row] = [
        integer(params, 'x', { max: 2 ** zoom }),
        integer(params, 'y', { max: 2 ** zoom }),
      ];
      const [earth] = toMetres({ latitude: 0, longitude: 180 });
      const metres = earth / 2 ** zoom;
      const corner: [number, number] = [column * metres, row * metres];
      const pixelsPerMetre = TILE_PIXELS / metres;
      return answer(drawTown({ corner, pixelsPerMetre, width: TILE_PIXELS, height: TILE_PIXELS }));
    },
    isPlain,
  );

  api.get(
    '/maps/address',
    ({ query }) => ({
      address: addressOf(checkPlace(Number(query.latitude), Number(query.longitude))),
    }),
    isPlain,
  );

  api.get('/maps/2.1/', () => answer(serviceScript(), 'text/javascript; charset=utf-8'), isPlain);

  // For browsers: the app's content security policy would block the map's script in a page passed as text.
  api.get('/maps/page', ({ core }) => answer(yandexMapHtml(scriptUrl(core)), HTML), isPlain);

  for (const address of ['/maps/map-widget/v1/', '/maps/maps/'] as const) {
    api.get(
      address,
      ({ core, query }) => {
        // A link to a route names its destination, latitude first.
        const end = query.rtext?.split('~').at(-1)?.split(',').map(Number);
        const center = end ? checkPlace(end[0], end[1]) : readPoint(query, query.ll ? 'll' : 'pt');
        const zoom = integer(query, 'z', { max: MAX_ZOOM, otherwise: 16 });
        const options = { center, zoom, dark: false, marker: true, background: '#f2efe6' };
        return answer(yandexMapHtml(scriptUrl(core), options), HTML);
      },
      isPlain,
    );
  }
});

/** Cacheable, because message lists request the same images again and again. */
function answer(content: string, type = 'image/svg+xml') {
  return new FileResponse(type, content, { headers: { 'Cache-Control': 'public, max-age=86400' } });
}

const scriptUrl = (core: Core) => `${core.apiUrl()}/maps/2.1/`;

let script: string | undefined;
function serviceScript() {
  if (!script) {
    const { resolve } = createRequire(import.meta.url);
    const styles = readFileSync(resolve('leaflet/dist/leaflet.css'), 'utf8');
    const names = readFileSync(path.join(import.meta.dirname, '../maps/service.js'), 'utf8');
    const leaflet = readFileSync(resolve('leaflet/dist/leaflet.js'), 'utf8').replace(/\/\/# sourceMap.*/, '');
    script = `${leaflet}\n${names.replace("'/* LEAFLET STYLES */'", () => JSON.stringify(styles))}`;
  }
  return script;
}

/** Reads longitude first, as the service writes it. */
function readPoint(query: Fields, name: string) {
  const [longitude, latitude] = String(query[name] ?? '')
    .split(',')
    .map(Number);
  return checkPlace(latitude, longitude);
}

function checkPlace(latitude = Number.NaN, longitude = Number.NaN): Place {
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180)) throw fail(400, 'no such place');
  return { latitude, longitude };
}
