import { beforeEach, expect, test } from 'vitest';
import { cachePath, fileExists, writeText } from '@/platform/files';
import { deleteStoredFile, findStoredFile, openStoredFile } from '@/platform/stored-files';
import { onFilesCleared, protectFiles } from './attachments/cached-files';
import { clearStorage, emptyUsage, getStorageUsage } from './storage-usage';

const DOWNLOADS = {
  'Clip.MP4': 'video',
  'anim.gif': 'gif',
  'scan.JPEG': 'photo',
  'voice.ogg': 'audio',
  'notes.txt': 'file',
  'archive.tar.gz': 'file',
  README: 'file',
};

async function writeStoredFile(name: string, size: number) {
  const file = await openStoredFile(name);
  await file.write(0, new Uint8Array(size));
  await file.close();
}

beforeEach(async () => {
  await deleteStoredFile('attachments');
  for (const name of Object.keys(DOWNLOADS)) await writeStoredFile(`attachments/${name}`, 10);
  await writeStoredFile('attachments/a.parts/0', 1000);
  await writeStoredFile('1766480000000-report.pdf', 3);
  await writeStoredFile('123456789-report.pdf', 1000);
  await writeText(cachePath('gif-42-1766480000000.webp'), 'gif');
  await writeText(cachePath('song-cover-1.img'), 'cover');
  await writeText(cachePath('video-posters/a.jpg'), 'poster');
  await writeText(cachePath('stickers/a.json'), 'sticker');
  await writeText(cachePath('Edited-1.png'), 'no');
});

test('each file is counted once, in the category that its name indicates', async () => {
  expect(await getStorageUsage()).toEqual({
    ...emptyUsage(),
    photo: 10,
    video: 10,
    audio: 10,
    file: 30,
    gif: 10 + 'gif'.length,
    other: 3 + 'cover'.length + 'poster'.length + 'sticker'.length,
  });
});

test('clearing deletes the chosen categories, keeps what is needed, and reports what was deleted', async () => {
  const cleared: string[] = [];
  onFilesCleared((names) => cleared.push(...names));
  protectFiles(({ name }) => name === 'attachments/README');
  await clearStorage(['file', 'other']);
  expect(await getStorageUsage()).toMatchObject({ photo: 10, file: 10, gif: 13, other: 0 });
  expect(findStoredFile('attachments/a.parts/0')).not.toBeNull();
  expect(fileExists(cachePath('Edited-1.png'))).toBe(true);
  expect(cleared).toEqual(expect.arrayContaining(['attachments/notes.txt', 'attachments/archive.tar.gz']));
  expect(cleared).not.toContain('attachments/README');
});
