import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';

/** Each area of `features` imports only from those before it. */
const AREAS = [
  'updates',
  'auth',
  'navigation',
  'notifications',
  'emoji',
  'calls',
  'mini-app-launch',
  'media',
  'shared-media',
  'people',
  'chat-actions',
  'communities',
  'groups',
  'settings',
  'bots',
  'cards',
  'privacy',
  'spaces',
  'chat',
  'chat-list',
  'feed',
  'dev',
];
const FEATURES = path.join(import.meta.dirname, 'features');

test('every area has its place in the order', () => {
  expect(readdirSync(FEATURES).sort()).toEqual([...AREAS].sort());
});

test.each(AREAS)('%s imports only from the areas before it', (area) => {
  const later = AREAS.slice(AREAS.indexOf(area) + 1);
  const wrong = readdirSync(path.join(FEATURES, area), { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !file.includes('.test.'))
    .flatMap((file) => {
      const code = readFileSync(path.join(FEATURES, area, file), 'utf8');
      const imported = [...code.matchAll(/'@\/features\/([^/']+)/g)].map(([, name]) => name!);
      return imported.filter((name) => later.includes(name)).map((name) => `${file} → ${name}`);
    });
  expect(wrong).toEqual([]);
});
