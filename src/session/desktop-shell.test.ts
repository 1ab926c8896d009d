import { afterEach, expect, test, vi } from 'vitest';
import { type DesktopShell, ensureDesktopFile, getDesktopShell, saveMediaLabel } from './desktop-shell';

afterEach(() => vi.unstubAllGlobals());

test.each([
  { what: 'a file it already has', kept: true, status: 200, saved: null, result: true, saves: 0 },
  { what: 'a new file', kept: false, status: 200, saved: 'path', result: true, saves: 1 },
  { what: 'a missing file', kept: false, status: 404, saved: 'path', result: false, saves: 0 },
  { what: 'a file it cannot save', kept: false, status: 200, saved: null, result: false, saves: 1 },
])('the shell stores $what: $result', async ({ kept, status, saved, result, saves }) => {
  const read = vi.fn(async () => new Response('text', { status }));
  vi.stubGlobal('fetch', read);
  const saveFile = vi.fn(async () => saved);
  const shell = { hasFile: async () => kept, saveFile } as Partial<DesktopShell> as DesktopShell;
  expect(await ensureDesktopFile(shell, 'id', 'a.txt', 'file:///a')).toBe(result);
  expect(read).toHaveBeenCalledTimes(kept ? 0 : 1);
  expect(saveFile).toHaveBeenCalledTimes(saves);
  if (saves) expect(saveFile).toHaveBeenCalledWith('id', 'a.txt', new TextEncoder().encode('text'));
});

test('files are downloaded in browsers and saved in the desktop shell', () => {
  expect([getDesktopShell(), saveMediaLabel(true)]).toEqual([null, 'Скачать']);
  vi.stubGlobal('window', { kestrupDesktop: {} });
  expect([saveMediaLabel(true), saveMediaLabel(false)]).toEqual(['Сохранить', 'Сохранить в галерею']);
});
