import { isDecoyMode } from '@/core/current-account';
import { cachePath, deleteFile, filesReady, getFileSize, listFolder } from '@/platform/files';
import { clearImageCache, IMAGE_CACHE_FOLDER } from '@/platform/image-cache';
import { createPeriodicYield } from '@/platform/periodic-yield';
import {
  listLeftoverCopies,
  listLooseFiles,
  listStoredFiles,
  storedFilesReady,
} from '@/platform/stored-files';
import { DOWNLOAD_FOLDER } from './attachments/cache';
import { deleteIfUnused, notifyFilesCleared } from './attachments/cached-files';
import { enforceDownloadCacheLimit } from './attachments/eviction';
import { clearMiniAppCache, getMiniAppCacheSize, purgeStaleMiniAppCaches } from './mini-app-cache';

/** In display order. */
export const STORAGE_CATEGORIES = [
  'photo',
  'video',
  'file',
  'audio',
  'gif',
  'avatars',
  'miniapps',
  'other',
] as const;
export type StorageCategory = (typeof STORAGE_CATEGORIES)[number];
/** In bytes. */
export type StorageUsage = Record<StorageCategory, number>;

export const emptyUsage = () =>
  Object.fromEntries(STORAGE_CATEGORIES.map((category) => [category, 0])) as StorageUsage;

/** The first match applies. */
const CATEGORY_PATTERNS: [StorageCategory, RegExp][] = [
  ['gif', /\.gif$/i],
  ['photo', /\.(jpe?g|png|webp|hei[cf]|bmp|avif)$/i],
  ['video', /\.(mp4|mov|m4v|webm|mkv|3gp|avi)$/i],
  ['audio', /\.(m4a|aac|og[ga]|opus|mp3|wav|flac|amr|weba)$/i],
];
const OTHER_FILES = /^(song-cover-|edited-|contact-photo-|\d{10,}-)/;
const OTHER_FOLDERS = ['video-posters', 'audio-artwork', 'stickers'];

/** One at a time, thousands of files would take a browser a minute. */
const CLEAR_BATCH_SIZE = 16;
const DAY_MS = 86_400_000;

interface UsageEntry {
  name: string;
  size: number;
  category: StorageCategory;
}

/** Lists complete downloads, and unfinished ones that are a single file. */
const listDownloads = (): UsageEntry[] =>
  listStoredFiles(DOWNLOAD_FOLDER)
    .filter(({ name }) => !name.slice(DOWNLOAD_FOLDER.length + 1).includes('/'))
    .map(({ name, size }) => ({
      name,
      size,
      category: CATEGORY_PATTERNS.find(([, pattern]) => pattern.test(name))?.[0] ?? 'file',
    }));

const listFilesIn = (folder: string) =>
  listFolder(cachePath(folder)).flatMap((path) => {
    const isInSubfolder = path.includes('/');
    const name = folder ? `${folder}/${path}` : path;
    const size = isInSubfolder ? null : getFileSize(cachePath(name));
    return size === null ? [] : { name, size };
  });

/** Lists the files in the cache folder itself. Browsers store large and small files in two places. */
function listLooseCacheFiles(): UsageEntry[] {
  const loose = new Map([...listLooseFiles(), ...listFilesIn('')].map((file) => [file.name, file]));
  return [...loose.values()].flatMap(({ name, size }): UsageEntry[] => {
    if (name.startsWith('gif-')) return [{ name, size, category: 'gif' }];
    return OTHER_FILES.test(name) ? [{ name, size, category: 'other' }] : [];
  });
}

const listFilesInFolders = (): UsageEntry[] => [
  ...OTHER_FOLDERS.flatMap(listFilesIn).map((file) => ({ ...file, category: 'other' as const })),
  ...(IMAGE_CACHE_FOLDER ? listFilesIn(IMAGE_CACHE_FOLDER) : []).map((file) => ({
    ...file,
    category: 'avatars' as const,
  })),
];

const listAllFiles = () =>
  [listDownloads, listLooseCacheFiles, listFilesInFolders].flatMap((list) => listOrEmpty(list));

/** Treats an unreadable folder as empty. */
function listOrEmpty(list: () => UsageEntry[]): UsageEntry[] {
  try {
    return list();
  } catch {
    return [];
  }
}

export async function getStorageUsage(): Promise<StorageUsage> {
  await Promise.all([filesReady, storedFilesReady]);
  const usage = emptyUsage();
  if (isDecoyMode()) return usage; // decoy chats have no files, and a full cache would reveal the real ones
  for (const { category, size } of listAllFiles()) usage[category] += size;
  usage.miniapps = getMiniAppCacheSize();
  return usage;
}

/** Never rejects: what could not be deleted is counted again. Attachments stay on the server. */
export async function clearStorage(categories: readonly StorageCategory[]): Promise<void> {
  if (isDecoyMode()) return;
  await Promise.all([filesReady, storedFilesReady]);
  const selected = new Set(categories);
  const files = listAllFiles().filter(({ category }) => selected.has(category) && category !== 'avatars');
  const pause = createPeriodicYield();
  const cleared: string[] = [];
  const clear = async ({ name }: UsageEntry) => {
    if (!(await deleteIfUnused(name))) return;
    await deleteFile(cachePath(name)).catch(() => {}); // the other place where browsers store files
    cleared.push(name);
  };
  for (let start = 0; start < files.length; start += CLEAR_BATCH_SIZE) {
    await Promise.all(files.slice(start, start + CLEAR_BATCH_SIZE).map(clear));
    await pause();
  }
  notifyFilesCleared(cleared);
  if (selected.has('miniapps')) await clearMiniAppCache();
  if (selected.has('avatars')) await clearImageCache().catch(() => {});
}

/** Deletes old copies of picked, recorded or shared files, except those that an unsent message needs. */
async function deleteLeftoverCopies() {
  for (const { name, changedAt } of listLeftoverCopies()) {
    // biome-ignore lint/plugin: a time in the future may belong to a new file
    if (Date.now() - changedAt > DAY_MS) await deleteIfUnused(name);
  }
}

export async function applyStorageLimits(): Promise<void> {
  const miniAppPurge = purgeStaleMiniAppCaches(Date.now());
  await deleteLeftoverCopies().catch(() => {});
  await enforceDownloadCacheLimit().catch(() => {}); // the next start tries again
  await miniAppPurge;
}
