import { isDecoyMode } from '@/core/this-account';
import { isAddressHeld } from '@/platform/held-addresses';
import { areFilesInMemory, knownAddress, listStored, storedFilesReady } from '@/platform/stored-files';
import type { StoredFile } from '@/platform/stored-files-types';
import { isOver } from '@/tools/is-over';
import { DOWNLOAD_FOLDER, listOpenedFiles, listSealedUploads, TAKEN_BACK_FOLDER } from './cache';
import { clearFile, isNeeded } from './cached-files';
import { forgetAttachmentOpened, getAttachmentOpenedAt } from './opened-log';
import { loadStorageSettings, type StorageSettings } from './storage-settings';

const DAY_MS = 86_400_000;
/** A download that was broken off so long ago is given up. */
const ABANDONED_PIECES_MS = 7 * DAY_MS;
/** Frees more than it must, or every new file would have another one deleted. */
const TARGET_SHARE = 0.9;
/** A file may be on the device for so long before a screen shows it, and holds it. */
const UNTIL_SHOWN_MS = 10_000;

/** Of a browser that keeps its files in memory. Phones end pages that take much more. */
const MOST_IN_MEMORY = 384 * 1024 * 1024;

const isPiece = (name: string) => /\.parts\/\d+$/.test(name);

const lastUsed = (file: { name: string; changedAt: number }) =>
  Math.max(file.changedAt, getAttachmentOpenedAt(file.name));

async function dropAbandonedPieces() {
  const newest = new Map<string, number>();
  for (const { name, changedAt } of listStored(DOWNLOAD_FOLDER)) {
    const folder = name.slice(0, name.lastIndexOf('/'));
    if (isPiece(name)) newest.set(folder, Math.max(newest.get(folder) ?? 0, changedAt));
  }
  for (const { name, changedAt } of listStored(TAKEN_BACK_FOLDER)) newest.set(name, changedAt);
  for (const [place, changedAt] of newest) {
    // biome-ignore lint/plugin: what is from a later time may have come just now
    if (Date.now() - changedAt > ABANDONED_PIECES_MS) await clearFile(place); // not what waits in a composer
  }
}

const isShown = (name: string) => {
  const address = knownAddress(name);
  return address !== null && isAddressHeld(address);
};

type Limits = Pick<StorageSettings, 'maxCacheBytes' | 'maxAgeDays'>;

/** Goes through what is over the limits, used longest ago first. `clear` tells whether a file has gone. */
async function clearOver({ maxCacheBytes, maxAgeDays }: Limits, clear: (name: string) => Promise<boolean>) {
  const files = listStored(DOWNLOAD_FOLDER)
    .filter(({ name }) => !isPiece(name))
    .map((file) => ({ ...file, lastUsed: lastUsed(file) }))
    .sort((a, b) => a.lastUsed - b.lastUsed);
  const cutoff = maxAgeDays === null ? 0 : Date.now() - maxAgeDays * DAY_MS;
  let total = files.reduce((sum, { size }) => sum + size, 0);
  const isFull = maxCacheBytes !== null && total > maxCacheBytes;
  const target = maxCacheBytes === null ? Infinity : isFull ? maxCacheBytes * TARGET_SHARE : maxCacheBytes;
  const gone: StoredFile[] = [];
  for (const file of files) {
    if (file.lastUsed >= cutoff && total <= target) break;
    const hasJustCome = !isOver(file.changedAt, UNTIL_SHOWN_MS);
    if (hasJustCome || isShown(file.name) || !(await clear(file.name))) continue;
    gone.push(file);
    total -= file.size;
  }
  return gone;
}

/**
 * Deletes what was not used for longest, until size and age are within the limits. Such a file comes back only when somebody
 * taps it: fetched again by itself, it would push out the next one, and that one the next. So its transfer stays completed.
 */
export async function enforceDownloadCacheLimit(): Promise<void> {
  if (isDecoyMode()) return; // the files are the real person's, the limits may not be his
  const limits = await loadStorageSettings();
  await storedFilesReady;
  await dropAbandonedPieces();
  const gone = await clearOver(limits, clearFile);
  forgetAttachmentOpened(gone.map(({ name }) => name));
}

/** How many bytes would go under other limits. */
export async function sizeOverLimits(limits: Limits): Promise<number> {
  if (isDecoyMode()) return 0;
  await storedFilesReady;
  const doomed = await clearOver(limits, async (name) => !isNeeded(name));
  return doomed.reduce((sum, { size }) => sum + size, 0);
}

/** Deletes downloads, those used longest ago first, until so many bytes are free. Answers how many there are. */
export async function freeBytes(wanted: number): Promise<number> {
  await storedFilesReady;
  let freed = 0;
  const gone: string[] = [];
  for (const { name, size } of listOpenedFiles().sort((a, b) => lastUsed(a) - lastUsed(b))) {
    if (freed >= wanted) break;
    if (isShown(name) || !(await clearFile(name))) continue;
    gone.push(name);
    freed += size;
  }
  forgetAttachmentOpened(gone);
  return freed;
}

/** Fails where files live in memory and these bytes find no place there, although unused downloads make room. */
export async function makeRoomInMemory(bytes: number): Promise<void> {
  await storedFilesReady;
  if (!areFilesInMemory()) return;
  const downloads = listStored(DOWNLOAD_FOLDER);
  const total = [...downloads, ...listSealedUploads()].reduce((sum, { size }) => sum + size, bytes);
  const excess = total - MOST_IN_MEMORY;
  if (excess <= 0) return;
  if (bytes > MOST_IN_MEMORY || (await freeBytes(excess)) < excess) throw new Error('no room in memory');
}

const ID_AND_NAME = /^(?:([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})-)?(.*)$/is;

/** For sending them again, the one used last first. */
export function listRecentDownloadedFiles(limit = 20) {
  return listOpenedFiles()
    .filter(({ size }) => size > 0)
    .map((file) => {
      const [, attachmentId, name] = ID_AND_NAME.exec(file.name.slice(DOWNLOAD_FOLDER.length + 1))!;
      return { path: file.name, attachmentId, name: name!, size: file.size, lastUsed: lastUsed(file) };
    })
    .sort((a, b) => b.lastUsed - a.lastUsed)
    .slice(0, limit);
}
