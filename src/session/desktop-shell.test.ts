import { afterEach, expect, test, vi } from 'vitest';
import { type DesktopShell, ensureDesktopFile, getDesktopShell, saveMediaLabel } from './desktop-shell';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['a file it already has', true, { hasFile: true, status: 200, savedPath: null, saveCount: 0 }],
  ['a new file', true, { hasFile: false, status: 200, savedPath: 'path', saveCount: 1 }],
  ['a missing file', false, { hasFile: false, status: 404, savedPath: 'path', saveCount: 0 }],
  ['a file it cannot save', false, { hasFile: false, status: 200, savedPath: null, saveCount: 1 }],
])('the shell stores %s: %s', async (_, result, { hasFile, status, savedPath, saveCount }) => {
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
