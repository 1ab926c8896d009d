import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';

const SOURCES = path.resolve(import.meta.dirname, '..');
const EVENTS = /from '[^']*\/(server|realtime|call)-events'/;
const SUBSCRIBES_ON_IMPORT = /^(on|set|subscribe|when)\w+\(/m;

const read = (file: string) => readFileSync(path.join(SOURCES, file), 'utf8');

test('every module that subscribes to server events on import is loaded with the app', () => {
  const listeners = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' }).filter(
    (file) =>
      /(?<!\.test)\.tsx?$/.test(file) && EVENTS.test(read(file)) && SUBSCRIBES_ON_IMPORT.test(read(file)),
  );
  const loaded = [...read('shell/server-listeners.ts').matchAll(/^import '@\/(.+)'/gm)].map(
    ([, name]) => name!,
  );
  const isLoaded = (file: string) =>
    loaded.some((name) => file.startsWith(`${name}.`) || file.startsWith(`${name}/`));
  expect(listeners.length).toBeGreaterThan(5);
  expect(listeners.filter((file) => !isLoaded(file))).toEqual([]);
});
