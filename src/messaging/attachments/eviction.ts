import { isDecoyMode } from '@/core/current-account';
import { isUrlRetained } from '@/platform/retained-urls';
import {
  areFilesInMemory,
  getStoredFileUriSync,
  listStoredFiles,
  storedFilesReady,
} from '@/platform/stored-files';
import type { StoredFile } from '@/platform/stored-files-types';
import { isOver } from '@/tools/is-over';
import { COMPOSER_FILES_FOLDER, DOWNLOAD_FOLDER, listDecryptedFiles, listEncryptedUploads } from './cache';
import { deleteIfUnused, isFileProtected } from './cached-files';
import { forgetAttachmentOpened, getAttachmentOpenedAt } from './last-opened';
import { loadStorageSettings, type StorageSettings } from './storage-settings';

const DAY_MS = 86_400_000;
const ABANDONED_AFTER_MS = 7 * DAY_MS;
/** Frees more than necessary; otherwise every new file would evict another one. */
const TARGET_SHARE = 0.9;
/** How long a new file is protected until a screen displays it and holds it. */
const NEW_FILE_PROTECTION_MS = 10_000;

/** For browsers that keep files in memory. Phones kill pages that use much more. */
const MAX_BYTES_IN_MEMORY = 384 * 1024 * 1024;

const isChunk = (name: string) => /\.parts\/\d+$/.test(name);

const getLastUsed = (file: { name: string; changedAt: number }) =>
  Math.max(file.changedAt, getAttachmentOpenedAt(file.name));

async function deleteAbandonedFiles() {
  /** By the path of a file, or of a folder of chunks. */
  const lastChangedAt = new Map<string, number>();
  for (const { name, changedAt } of listStoredFiles(DOWNLOAD_FOLDER)) {
    if (!isChunk(name)) continue;
    const folder = name.slice(0, name.lastIndexOf('/'));
    lastChangedAt.set(folder, Math.max(lastChangedAt.get(folder) ?? 0, changedAt));
  }
  for (const { name, changedAt } of listStoredFiles(COMPOSER_FILES_FOLDER))
    lastChangedAt.set(name, changedAt);
  for (const [path, changedAt] of lastChangedAt) {
    // biome-ignore lint/plugin: a time in the future may belong to a new file
    if (Date.now() - changedAt > ABANDONED_AFTER_MS) await deleteIfUnused(path); // keeps files that are still in a composer
  }
}

const isShown = (name: string) => {
  const uri = getStoredFileUriSync(name);
  return uri !== null && isUrlRetained(uri);
};

type Limits = Pick<StorageSettings, 'maxCacheBytes' | 'maxAgeDays'>;

/**
 * Calls `clear` for the least recently used files until the rest is within the limits. `clear` resolves with
 * false if a file has to stay. Returns the cleared files.
 */
async function clearOverLimits(
  { maxCacheBytes, maxAgeDays }: Limits,
  clear: (name: string) => Promise<boolean>,
) {
  const files = listStoredFiles(DOWNLOAD_FOLDER)
    .filter(({ name }) => !isChunk(name))
    .map((file) => ({ ...file, lastUsed: getLastUsed(file) }))
    .sort((a, b) => a.lastUsed - b.lastUsed);
  const cutoff = maxAgeDays === null ? 0 : Date.now() - maxAgeDays * DAY_MS;
  let totalBytes = files.reduce((sum, { size }) => sum + size, 0);
  let targetBytes = maxCacheBytes ?? Infinity;
  if (totalBytes > targetBytes) targetBytes *= TARGET_SHARE;
  const cleared: StoredFile[] = [];
  for (const file of files) {
    const isTooOld = file.lastUsed < cutoff;
    if (!isTooOld && totalBytes <= targetBytes) break;
    const isNew = !isOver(file.changedAt, NEW_FILE_PROTECTION_MS);
    if (isNew || isShown(file.name) || !(await clear(file.name))) continue;
    cleared.push(file);
    totalBytes -= file.size;
  }
  return cleared;
}

/**
 * Deletes the least recently used files until size and age are within the limits. A deleted file is
 * downloaded again only when the user taps it: an automatic download would evict the next file, and that one
 * the next. So its transfer stays marked as completed.
 */
export async function enforceDownloadCacheLimit(): Promise<void> {
  if (isDecoyMode()) return; // the files belong to the real account, the limits may not
  const limits = await loadStorageSettings();
  await storedFilesReady;
  await deleteAbandonedFiles();
  const deleted = await clearOverLimits(limits, deleteIfUnused);
  forgetAttachmentOpened(deleted.map(({ name }) => name));
}

/** Returns how many bytes these limits would free, without deleting anything. */
export async function countBytesFreedByLimits(limits: Limits): Promise<number> {
  if (isDecoyMode()) return 0;
  await storedFilesReady;
  const deletable = await clearOverLimits(limits, async (name) => !isFileProtected(name));
  return deletable.reduce((sum, { size }) => sum + size, 0);
}

/**
 * Deletes the least recently used downloads until `neededBytes` are free. Returns the number of bytes freed.
 */
export async function evictDownloads(neededBytes: number): Promise<number> {
  await storedFilesReady;
  let freedBytes = 0;
  const deletedNames: string[] = [];
  for (const { name, size } of listDecryptedFiles().sort((a, b) => getLastUsed(a) - getLastUsed(b))) {
    if (freedBytes >= neededBytes) break;
    if (isShown(name) || !(await deleteIfUnused(name))) continue;
    deletedNames.push(name);
    freedBytes += size;
  }
  forgetAttachmentOpened(deletedNames);
  return freedBytes;
}

/** Where files are kept in memory, deletes unused downloads until these bytes fit. Rejects if they cannot. */
export async function makeSpaceInMemory(bytes: number): Promise<void> {
  await storedFilesReady;
  if (!areFilesInMemory()) return;
  const downloads = listStoredFiles(DOWNLOAD_FOLDER);
  const total = [...downloads, ...listEncryptedUploads()].reduce((sum, { size }) => sum + size, bytes);
  const excess = total - MAX_BYTES_IN_MEMORY;
  if (excess <= 0) return;
  if (bytes > MAX_BYTES_IN_MEMORY || (await evictDownloads(excess)) < excess)
    throw new Error('not enough memory for the file');
}

const ID_AND_NAME = /^(?:([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})-)?(.*)$/is;

/** Lists files that the user may want to send again, most recently used first. */
export function listRecentDownloadedFiles(limit = 20) {
  return listDecryptedFiles()
    .filter(({ size }) => size > 0)
    .map((file) => {
      const [, attachmentId, name] = ID_AND_NAME.exec(file.name.slice(DOWNLOAD_FOLDER.length + 1))!;
      return { path: file.name, attachmentId, name: name!, size: file.size, lastUsed: getLastUsed(file) };
    })
    .sort((a, b) => b.lastUsed - a.lastUsed)
    .slice(0, limit);
}
