import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';

/**
 * Each folder imports only from those before it. The same applies to the areas of `features` and to the
 * folders of its largest one, `chat`. In addition, `ui` imports nothing from `tasks`.
 */
const FOLDERS = [
  'tools',
  'platform',
  'core',
  'settings',
  'model',
  'storage',
  'session',
  'crypto',
  'api',
  'messaging',
  'store',
  'tasks',
  'ui',
  'features',
  'shell',
  'routes',
];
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
const CHAT_FOLDERS = [
  'text',
  'rows',
  'people',
  'keyboard',
  'threads',
  'search',
  'sends',
  'actions',
  'bots',
  'link-cards',
  'bubble',
  'contents',
  'message-menu',
  'menus',
  'header',
  'scheduled',
  'composer',
  'bars',
  'thread-navigation',
  'timeline',
  'view',
];
const SOURCE = import.meta.dirname;
const FEATURES = path.join(SOURCE, 'features');
const CHAT = path.join(FEATURES, 'chat');

const listFolders = (parent: string) =>
  readdirSync(parent, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));

test('every folder and every area has a position in the order', () => {
  // `settings` is a single file, not a folder.
  expect([...listFolders(SOURCE), 'settings'].sort()).toEqual([...FOLDERS].sort());
  expect(readdirSync(FEATURES).sort()).toEqual([...AREAS].sort());
  expect(listFolders(CHAT).sort()).toEqual([...CHAT_FOLDERS].sort());
});

/** Lists the imports in `folder` from the `forbidden` folders, whose paths start with `prefix`. */
function findForbiddenImports(folder: string, prefix: string, forbidden: string[]): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !file.includes('.test.'))
    .flatMap((file) => {
      const code = readFileSync(path.join(folder, file), 'utf8');
      const parent = path.join(folder, file, '../..');
      const imported = [...code.matchAll(/'(@|\.\.)\/([^']+)/g)].map(([, from, name]) =>
        path.relative(SOURCE, path.join(from === '@' ? SOURCE : parent, name!)),
      );
      return imported
        .filter((name) => forbidden.some((other) => `${name}/`.startsWith(`${prefix}${other}/`)))
        .map((name) => `${file} → ${name}`);
    });
}

test.each(listFolders(SOURCE))('%s imports only from the folders before it', (name) => {
  const later = FOLDERS.slice(FOLDERS.indexOf(name) + 1);
  expect(
    findForbiddenImports(path.join(SOURCE, name), '', name === 'ui' ? ['tasks', ...later] : later),
  ).toEqual([]);
});

test.each(AREAS)('%s imports only from the areas before it', (area) => {
  const later = AREAS.slice(AREAS.indexOf(area) + 1);
  expect(findForbiddenImports(path.join(FEATURES, area), 'features/', later)).toEqual([]);
});

test.each(CHAT_FOLDERS)('%s imports only from the chat folders before it', (name) => {
  const later = CHAT_FOLDERS.slice(CHAT_FOLDERS.indexOf(name) + 1);
  expect(findForbiddenImports(path.join(CHAT, name), 'features/chat/', later)).toEqual([]);
});

test('plain Node can load the server and everything it imports from here', () => {
  execFileSync(process.execPath, [path.join(SOURCE, '../server/create-server.ts')], { stdio: 'pipe' });
});
