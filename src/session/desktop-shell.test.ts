import { afterEach, expect, test, vi } from 'vitest';
import { type DesktopShell, ensureDesktopFile, getDesktopShell, saveMediaLabel } from './desktop-shell';

afterEach(() => vi.unstubAllGlobals());

test.each([
  { what: 'a file it already has', hasFile: true, status: 200, savedPath: null, result: true, saveCount: 0 },
  { what: 'a new file', hasFile: false, status: 200, savedPath: 'path', result: true, saveCount: 1 },
  { what: 'a missing file', hasFile: false, status: 404, savedPath: 'path', result: false, saveCount: 0 },
  {
    what: 'a file it cannot save',
    hasFile: false,
    status: 200,
    savedPath: null,
    result: false,
    saveCount: 1,
  },
])('the shell stores $what: $result', async ({ hasFile, status, savedPath, result, saveCount }) => {
  const read = vi.fn(async () => new Response('text', { status }));
  vi.stubGlobal('fetch', read);
  const saveFile = vi.fn(async () => savedPath);
  const shell = { hasFile: async () => hasFile, saveFile } as Partial<DesktopShell> as DesktopShell;
  expect(await ensureDesktopFile(shell, 'id', 'a.txt', 'file:///a')).toBe(result);
  expect(read).toHaveBeenCalledTimes(hasFile ? 0 : 1);
  expect(saveFile).toHaveBeenCalledTimes(saveCount);
  if (saveCount) expect(saveFile).toHaveBeenCalledWith('id', 'a.txt', new TextEncoder().encode('text'));
});

test('the label for saving media says whether it is downloaded, saved as a file or saved in the gallery', () => {
  expect(getDesktopShell()).toBeNull();
  expect(saveMediaLabel(/* isSavedAsFile */ true)).toBe('Скачать');
  vi.stubGlobal('window', { kestrupDesktop: {} });
  expect(saveMediaLabel(/* isSavedAsFile */ true)).toBe('Сохранить');
  expect(saveMediaLabel(/* isSavedAsFile */ false)).toBe('Сохранить в галерею');
});
