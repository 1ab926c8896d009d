/**
 * Replaces the maps service: images, the script of interactive maps and their pages, all showing a fictitious
 * town.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import { yandexMapHtml } from '../../src/model/map-page.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, integer } from '../core/input.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';
import { type Coordinates, drawTown, getAddress, getCornerAround, toMetres } from '../maps/town.ts';

const TILE_PIXELS = 256;
const HTML_TYPE = 'text/html; charset=utf-8';
const MAX_ZOOM = 21;
const MAX_IMAGE_PIXELS = 650;

export const mapRoutes = defineRoutes((api) => {
  const plainRoute = { isPlain: true } as const;

  // An image with a marker, displayed in message bubbles at half its size.
  api.get(
    '/maps/1.x/',
    ({ query }) => {
      const [width = 0, height = 0] = (query.size ?? '').split(',').map(Number);
      for (const pixels of [width, height]) {
        integer({ size: pixels }, 'size', { min: 1, max: MAX_IMAGE_PIXELS }); // throws if it is out of range
      }
      const center = readPoint(query, 'll');
      const zoom = integer(query, 'z', { max: MAX_ZOOM });
      const marker = query.pt ? readPoint(query, 'pt') : undefined;
      return createResponse(
        drawTown({ ...getCornerAround(center, zoom, width, height), width, height, lineScale: 2, marker }),
      );
    },
    plainRoute,
  );

  api.get(
    '/maps/tile/:z/:x/:y',
    ({ params }) => {
      const zoom = integer(params, 'z', { max: MAX_ZOOM });
      const [column, row] = [
        integer(params, 'x', { max: 2 ** zoom }),
        integer(params, 'y', { max: 2 ** zoom }),
      ];
      const [worldMetres] = toMetres({ latitude: 0, longitude: 180 });
      const tileMetres = worldMetres / 2 ** zoom;
      const corner: [number, number] = [column * tileMetres, row * tileMetres];
      const pixelsPerMetre = TILE_PIXELS / tileMetres;
      return createResponse(drawTown({ corner, pixelsPerMetre, width: TILE_PIXELS, height: TILE_PIXELS }));
    },
    plainRoute,
  );

  api.get(
    '/maps/address',
    ({ query }) => ({
      address: getAddress(validateCoordinates(Number(query.latitude), Number(query.longitude))),
    }),
    plainRoute,
  );

  api.get('/maps/2.1/', () => createResponse(loadMapScript(), 'text/javascript; charset=utf-8'), plainRoute);

  // For browsers: the app's content security policy would block the map's script in a page passed as text.
  api.get(
    '/maps/page',
    ({ core }) => createResponse(yandexMapHtml(getScriptUrl(core)), HTML_TYPE),
    plainRoute,
  );

  for (const address of ['/maps/map-widget/v1/', '/maps/maps/'] as const) {
    api.get(
      address,
      ({ core, query }) => {
        // A link to a route names its destination, latitude first.
        const destination = query.rtext?.split('~').at(-1)?.split(',').map(Number);
        const center = destination
          ? validateCoordinates(destination[0], destination[1])
          : readPoint(query, query.ll ? 'll' : 'pt');
        const zoom = integer(query, 'z', { max: MAX_ZOOM, defaultValue: 16 });
        const options = { center, zoom, dark: false, marker: true, background: '#f2efe6' };
        return createResponse(yandexMapHtml(getScriptUrl(core), options), HTML_TYPE);
      },
      plainRoute,
    );
  }
});

/** Lets clients cache the content, because message lists request the same images again and again. */
function createResponse(content: string, type = 'image/svg+xml') {
  return new FileResponse(type, content, { headers: { 'Cache-Control': 'public, max-age=86400' } });
}

const getScriptUrl = (core: Core) => `${core.apiUrl()}/maps/2.1/`;

let script: string | undefined;
function loadMapScript() {
  if (!script) {
    const { resolve } = createRequire(import.meta.url);
    const styles = readFileSync(resolve('leaflet/dist/leaflet.css'), 'utf8');
    const service = readFileSync(path.join(import.meta.dirname, '../maps/service.js'), 'utf8');
    const leaflet = readFileSync(resolve('leaflet/dist/leaflet.js'), 'utf8').replace(/\/\/# sourceMap.*/, '');
    script = `${leaflet}\n${service.replace("'/* LEAFLET STYLES */'", () => JSON.stringify(styles))}`;
  }
  return script;
}

/** Reads a position in the order of the maps service: longitude first. */
function readPoint(query: Fields, name: string) {
  const [longitude, latitude] = String(query[name] ?? '')
    .split(',')
    .map(Number);
  return validateCoordinates(latitude, longitude);
}

function validateCoordinates(latitude = Number.NaN, longitude = Number.NaN): Coordinates {
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180)) throw fail(400, 'no such place');
  return { latitude, longitude };
}
