/** Downloaded Noto emoji loop forever. Copies that stop after a few loops are kept in the cache. */
import { useEffect, useState } from 'react';
import {
  cachePath,
  deleteFile,
  fileExists,
  filesReady,
  getFileUri,
  moveFile,
  readBytes,
  writeBytes,
} from '@/platform/files';
import { notoEmojiWebpUrl } from '../noto-emoji';
import { patchLoopCount } from './loop-count';

export interface NotoOnceAnimation {
  uri: string;
  /** 0 if there is no copy: `uri` is then the original, which loops forever. */
  durationMs: number;
}

/** Includes the path of the copy, because the system may have deleted it. */
const copies = new Map<string, NotoOnceAnimation & { path: string }>();
const pendingCopies = new Map<string, Promise<NotoOnceAnimation>>();

const findCopy = (key: string): NotoOnceAnimation | undefined => {
  const copy = copies.get(key);
  return copy && fileExists(copy.path) ? copy : undefined;
};

export const cacheName = (url: string) => url.replace(/^.*\/notoemoji\/latest\//, '').replace(/\W+/g, '_');

const getCopyPath = (url: string, minLoops: number, minDurationMs: number) =>
  cachePath(`noto-once-v2/${cacheName(url)}_${minLoops}_${minDurationMs}.webp`);

export async function buildOnceUri(
  url: string,
  minLoops: number,
  minDurationMs: number,
): Promise<NotoOnceAnimation> {
  await filesReady;
  const path = getCopyPath(url, minLoops, minDurationMs);
  const durationMs =
    (await readCopyDuration(path, minLoops, minDurationMs)) ??
    (await createCopy(url, path, minLoops, minDurationMs));
  const uri = await getFileUri(path);
  if (!uri) throw new Error(`${path} no longer exists`);
  return { uri, durationMs };
}

/** Returns the duration of the copy, or null if it is missing or damaged. Deletes a damaged copy. */
async function readCopyDuration(
  path: string,
  minLoops: number,
  minDurationMs: number,
): Promise<number | null> {
  if (!fileExists(path)) return null;
  try {
    const bytes = await readBytes(path);
    return bytes && patchLoopCount(bytes, minLoops, minDurationMs).durationMs;
  } catch {
    await deleteFile(path);
    return null;
  }
}

async function createCopy(url: string, path: string, minLoops: number, minDurationMs: number) {
  const response = await fetch(url);
  const original = new Uint8Array(await response.arrayBuffer());
  const { bytes, durationMs } = patchLoopCount(original, minLoops, minDurationMs);
  const partialPath = `${path}.part`;
  await writeBytes(partialPath, bytes);
  await moveFile(partialPath, path);
  return durationMs;
}

/** Concurrent callers share the creation of the same copy. */
function getOrCreateCopy(url: string, minLoops: number, minDurationMs: number): Promise<NotoOnceAnimation> {
  const key = getCopyKey(url, minLoops, minDurationMs);
  const pending = pendingCopies.get(key);
  if (pending) return pending;
  const newCopy = buildOnceUri(url, minLoops, minDurationMs)
    .then((animation) => {
      copies.set(key, { ...animation, path: getCopyPath(url, minLoops, minDurationMs) });
      return animation;
    })
    .finally(() => pendingCopies.delete(key));
  pendingCopies.set(key, newCopy);
  return newCopy;
}

const getCopyKey = (url: string, minLoops: number, minDurationMs: number) =>
  `${url}|${minLoops}|${minDurationMs}`;

/** Returns null while the copy is being created. */
export function useNotoEmojiOnceAnimation(
  emoji: string,
  enabled: boolean,
  minLoops = 1,
  minDurationMs = 0,
): NotoOnceAnimation | null {
  const url = notoEmojiWebpUrl(emoji);
  const key = getCopyKey(url, minLoops, minDurationMs);
  const [loaded, setLoaded] = useState<{ key: string; animation: NotoOnceAnimation }>();
  useEffect(() => {
    if (!enabled || findCopy(key)) return;
    let isCancelled = false;
    getOrCreateCopy(url, minLoops, minDurationMs)
      .catch(() => ({ uri: url, durationMs: 0 })) // the original may still load later
      .then((animation) => {
        if (!isCancelled) setLoaded({ key, animation });
      });
    return () => {
      isCancelled = true;
    };
  }, [url, key, enabled, minLoops, minDurationMs]);
  if (!enabled) return { uri: url, durationMs: 0 };
  return findCopy(key) ?? (loaded?.key === key ? loaded.animation : null);
}

export const useNotoEmojiOnceUri = (...args: Parameters<typeof useNotoEmojiOnceAnimation>): string | null =>
  useNotoEmojiOnceAnimation(...args)?.uri ?? null;
