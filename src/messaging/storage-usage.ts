import { isDecoyMode } from '@/core/current-account';
import { cachePath, deleteFile, fileSize, filesReady, listFolder } from '@/platform/files';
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
const ENDINGS: [StorageCategory, RegExp][] = [
  ['gif', /\.gif$/i],
  ['photo', /\.(jpe?g|png|webp|hei[cf]|bmp|avif)$/i],
  ['video', /\.(mp4|mov|m4v|webm|mkv|3gp|avi)$/i],
  ['audio', /\.(m4a|aac|og[ga]|opus|mp3|wav|flac|amr|weba)$/i],
];
const OTHER_FILES = /^(song-cover-|edited-|contact-photo-|\d{10,}-)/;
const OTHER_FOLDERS = ['video-posters', 'audio-artwork', 'stickers'];

/** One at a time, thousands of files would take a browser a minute. */
const CLEARED_AT_ONCE = 16;
const DAY_MS = 86_400_000;

interface Found {
  name: string;
  size: number;
  category: StorageCategory;
}

/** Lists complete downloads, and unfinished ones that are a single file. */
const listDownloads = (): Found[] =>
  listStoredFiles(DOWNLOAD_FOLDER)
    .filter(({ name }) => !name.slice(DOWNLOAD_FOLDER.length + 1).includes('/'))
    .map(({ name, size }) => ({
      name,
      size,
      category: ENDINGS.find(([, ending]) => ending.test(name))?.[0] ?? 'file',
    }));

const listDirectly = (folder: string) =>
  listFolder(cachePath(folder)).flatMap((name) => {
    const size = name.includes('/') ? null : fileSize(cachePath(folder ? `${folder}/${name}` : name));
    return size === null ? [] : { name: folder ? `${folder}/${name}` : name, size };
  });

/** Lists the files in the cache folder itself. Browsers store large and small files in two places. */
function listBeside(): Found[] {
  const loose = new Map([...listLooseFiles(), ...listDirectly('')].map((file) => [file.name, file]));
  return [...loose.values()].flatMap(({ name, size }) => {
    const category = name.startsWith('gif-') ? 'gif' : OTHER_FILES.test(name) ? 'other' : null;
    return category ? { name, size, category } : [];
  });
}

const listFolders = (): Found[] => [
  ...OTHER_FOLDERS.flatMap(listDirectly).map((file) => ({ ...file, category: 'other' as const })),
  ...(IMAGE_CACHE_FOLDER ? listDirectly(IMAGE_CACHE_FOLDER) : []).map((file) => ({
    ...file,
    category: 'avatars' as const,
  })),
];

const listAll = () => [listDownloads, listBeside, listFolders].flatMap((list) => orNone(list));

/** Treats an unreadable folder as empty. */
function orNone(list: () => Found[]): Found[] {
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
  for (const { category, size } of listAll()) usage[category] += size;
  usage.miniapps = getMiniAppCacheSize();
  return usage;
}

/** Never rejects: what could not be deleted is counted again. Attachments stay on the server. */
export async function clearStorage(categories: readonly StorageCategory[]): Promise<void> {
  if (isDecoyMode()) return;
  await Promise.all([filesReady, storedFilesReady]);
  const doomed = new Set(categories);
  const files = listAll().filter(({ category }) => doomed.has(category) && category !== 'avatars');
  const pause = createPeriodicYield();
  const cleared: string[] = [];
  const clear = async ({ name }: Found) => {
    if (!(await deleteIfUnused(name))) return;
    await deleteFile(cachePath(name)).catch(() => {});
    cleared.push(name);
  };
  for (let begun = 0; begun < files.length; begun += CLEARED_AT_ONCE) {
    await Promise.all(files.slice(begun, begun + CLEARED_AT_ONCE).map(clear));
    await pause();
  }
  notifyFilesCleared(cleared);
  if (doomed.has('miniapps')) await clearMiniAppCache();
  if (doomed.has('avatars')) await clearImageCache().catch(() => {});
}

/** Deletes old copies of picked, recorded or shared files, except those that an unsent message needs. */
async function dropLeftCopies() {
  for (const { name, changedAt } of listLeftoverCopies()) {
    // biome-ignore lint/plugin: a time in the future may belong to a new file
    if (Date.now() - changedAt > DAY_MS) await deleteIfUnused(name);
  }
}

export async function applyStorageLimits(): Promise<void> {
  const purged = purgeStaleMiniAppCaches(Date.now());
  await dropLeftCopies().catch(() => {});
  await enforceDownloadCacheLimit().catch(() => {}); // the next start tries again
  await purged;
}
