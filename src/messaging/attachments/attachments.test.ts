import { expect, test, vi } from 'vitest';
import { generateFileKeyB64 } from '@/crypto/attachment-records';
import { retainUrl } from '@/platform/retained-urls';
import {
  addSourceForTest,
  deleteStoredFile,
  findStoredFile,
  getStoredFileUriSync,
  listStoredFiles,
  openStoredFile,
} from '@/platform/stored-files.node';
import {
  chunkFile,
  DOWNLOAD_CHUNK_SIZE,
  deleteUploadCache,
  encryptToUploadCache,
  finalAttachmentPath,
  finalizeDownload,
  finalizeStreamedDownload,
  getFinalAttachmentPathIfCached,
  readFinalAttachmentBytes,
  streamDownloadFile,
  uploadCacheFile,
} from './cache';
import { countBytesFreedByLimits, enforceDownloadCacheLimit } from './eviction';
import { sha256PlainFile } from './known-files';
import { getStorageSettings, saveStorageSettings } from './storage-settings';

const contentOf = (length: number) => Uint8Array.from({ length }, (_, index) => (index * 31) % 253);

async function createEncryptedFile(length: number) {
  addSourceForTest('file:///picked', contentOf(length));
  const keyB64 = await generateFileKeyB64();
  const { size, plainSize } = await encryptToUploadCache('t', 'file:///picked', { keyB64 });
  const file = await openStoredFile(uploadCacheFile('t'));
  const bytes = await file.read(0, size);
  return { bytes, attachment: { attachmentId: 'a-1', name: '100% #1?/x.pdf', keyB64, size, plainSize } };
}

async function writeStoredFile(path: string, bytes: Uint8Array) {
  const file = await openStoredFile(path);
  await file.write(0, bytes);
}

test('the pieces of an upload that was interrupted are deleted with its encrypted file', async () => {
  await writeStoredFile(uploadCacheFile('cut_0'), Uint8Array.of(1, 2));
  await writeStoredFile(`${uploadCacheFile('cut_0')}.1.slice`, Uint8Array.of(2));
  await deleteUploadCache('cut_0');
  expect(listStoredFiles('uploads')).toEqual([]);
});

test('an encrypted file decrypts to its content, streamed or in chunks, also when it is empty', async () => {
  for (const length of [0, 5, DOWNLOAD_CHUNK_SIZE + 100_000]) {
    const { bytes, attachment } = await createEncryptedFile(length);
    await writeStoredFile(streamDownloadFile('a-1'), bytes);
    await finalizeStreamedDownload(attachment);
    expect(Buffer.compare((await readFinalAttachmentBytes(attachment, 0, length))!, contentOf(length))).toBe(
      0,
    );
    expect(findStoredFile(streamDownloadFile('a-1'))).toBeNull();

    await deleteStoredFile(finalAttachmentPath(attachment));
    await writeStoredFile(chunkFile('a-1', 0), bytes.slice(0, DOWNLOAD_CHUNK_SIZE));
    if (bytes.length > DOWNLOAD_CHUNK_SIZE)
      await writeStoredFile(chunkFile('a-1', 1), bytes.slice(DOWNLOAD_CHUNK_SIZE));
    await finalizeDownload(attachment, Math.max(1, Math.ceil(bytes.length / DOWNLOAD_CHUNK_SIZE)));
    expect(Buffer.compare((await readFinalAttachmentBytes(attachment, 0, length))!, contentOf(length))).toBe(
      0,
    );
    await deleteStoredFile(finalAttachmentPath(attachment));
  }
});

test('a damaged file leaves nothing behind that could pass for the whole file or its beginning', async () => {
  const { bytes, attachment } = await createEncryptedFile(2_000_000);
  bytes[1_500_000]! ^= 1;
  await writeStoredFile(streamDownloadFile('a-1'), bytes);
  await expect(finalizeStreamedDownload(attachment)).rejects.toThrow();
  expect(await getFinalAttachmentPathIfCached(attachment)).toBeNull();
  expect(findStoredFile(streamDownloadFile('a-1'))).toBeNull();
});

test('file names keep their extension and fit the length limit, and a forged id cannot form a path', async () => {
  const getPath = (name: string, attachmentId = 'a') => finalAttachmentPath({ attachmentId, name });
  expect(getPath('a/b\\c.txt')).toBe('attachments/a-a_b_c.txt');
  expect(getPath('')).toBe('attachments/a-file');
  for (const length of [200, 1_000_000]) {
    const long = getPath(`${'ж'.repeat(length)}.pdf`).slice('attachments/'.length);
    expect(Buffer.byteLength(long)).toBeGreaterThan(250);
    expect(Buffer.byteLength(long)).toBeLessThanOrEqual(255);
    expect(long).toMatch(/ж\.pdf$/);
  }
  expect(getPath(`${'ж'.repeat(120)}.jpeg`)).toContain(`${'ж'.repeat(120)}.jpeg`);
  expect(() => getPath('x', '../../etc')).toThrow();
});

test('a file is identified by its content', async () => {
  addSourceForTest('file:///abc', new TextEncoder().encode('abc'));
  expect(await sha256PlainFile('file:///abc')).toBe('c1:T4tCwi3TcptRm6b2jS2nzFstYG0F2u1a1RKMwD5sY1g=');
});

test('over the size limit the least recently used files are deleted, except visible and just downloaded ones', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const limits = { maxCacheBytes: 250, maxAgeDays: null };
  await saveStorageSettings({ ...getStorageSettings(), ...limits });
  const names = ['shown', 'old', 'middle', 'new'].map((name) => `attachments/${name}-file`);
  for (const name of names) {
    await writeStoredFile(name, new Uint8Array(100));
    vi.setSystemTime(Date.now() + 20_000);
  }
  const release = retainUrl(getStoredFileUriSync(names[0]!)!);
  const whichExist = () => names.map((name) => findStoredFile(name) !== null);
  expect(await countBytesFreedByLimits(limits)).toBe(200);
  expect(whichExist()).toEqual([true, true, true, true]);
  await enforceDownloadCacheLimit();
  expect(whichExist()).toEqual([true, false, false, true]);
  release();
  await writeStoredFile(names[1]!, new Uint8Array(300));
  await enforceDownloadCacheLimit();
  expect(whichExist()).toEqual([false, true, false, false]);
  vi.useRealTimers();
});
