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
  const normalize = (method = '', route = '') => `${method} ${route.replace(/\{\w+\}|:\w+/g, '…')}`;
  const findEndpoints = (text: string, pattern: RegExp) =>
    [...text.matchAll(pattern)].map(([, method, route]) => normalize(method, route));
  const pages = globSync('docs/api/*.md', { cwd: ROOT }).map(read).join('\n');
  const documented = findEndpoints(pages, /\b(GET|POST|PUT|PATCH|DELETE) (\/[\w/{}-]+)/g);
  const control = findEndpoints(
    read('server/local-control/control-port.ts'),
    /addRoute\('(\w+)', '([^']+)'/g,
  );
  const served = routes.map((route) => normalize(route.method, route.path));
  expect(documented.filter((name) => ![...served, ...control].includes(name))).toEqual([]);
  // Endpoints without a token stand in for pages and services of a deployment.
  expect(served.filter((name, index) => !routes[index]!.noToken && !documented.includes(name))).toEqual([]);
});
