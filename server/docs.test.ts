import { existsSync, globSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { routes } from './api/index.ts';

const ROOT = path.join(import.meta.dirname, '..');
const read = (file: string) => readFileSync(path.join(ROOT, file), 'utf8');

test.each(globSync('{*.md,bench/*.md,docs/**/*.md}', { cwd: ROOT }))('%s names existing files', (page) => {
  const text = read(page);
  const links = [...text.matchAll(/\]\(([^)#:]+)\)/g)].map(([, link]) => path.join(page, '..', link!));
  const names = text.matchAll(/`((?:src|server|tests|scripts|public|patches|bench|docs)\/[\w./[\]-]+)`/g);
  const files = [...links, ...[...names].map(([, name]) => name!)];
  expect(files.filter((file) => !existsSync(path.join(ROOT, file)))).toEqual([]);
});

test('docs/api describes the endpoints of the server', () => {
  const nameOf = (method = '', place = '') => `${method} ${place.replace(/\{\w+\}|:\w+/g, '…')}`;
  const find = (text: string, form: RegExp) =>
    [...text.matchAll(form)].map(([, method, place]) => nameOf(method, place));
  const pages = globSync('docs/api/*.md', { cwd: ROOT }).map(read).join('\n');
  const told = find(pages, /\b(GET|POST|PUT|PATCH|DELETE) (\/[\w/{}-]+)/g);
  const control = find(read('server/local-control/control-port.ts'), /on\('(\w+)', '([^']+)'/g);
  const answered = routes.map((route) => nameOf(route.method, route.path));
  expect(told.filter((name) => ![...answered, ...control].includes(name))).toEqual([]);
  // Endpoints without a token stand in for pages and services of a deployment.
  expect(answered.filter((name, index) => !routes[index]!.noToken && !told.includes(name))).toEqual([]);
});
