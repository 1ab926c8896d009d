import { useEffect, useState } from 'react';
import {
  cachePath,
  deleteFile,
  fileExists,
  filesReady,
  fileUri,
  moveFile,
  readBytes,
  writeBytes,
} from '@/platform/files';
import { notoEmojiWebpUrl } from '../noto-emoji';
import { patchLoopCount } from './loop-count';

/** The service's animations loop forever. Copies that play once are kept in the cache. */

export interface NotoOnceAnimation {
  uri: string;
  /** 0 when the copy could not be made and `uri` is the service's original. */
  durationMs: number;
}

/** Includes the path of the copy, because the system may have deleted it. */
const ready = new Map<string, NotoOnceAnimation & { path: string }>();
const inProgress = new Map<string, Promise<NotoOnceAnimation>>();

const readyCopy = (key: string): NotoOnceAnimation | undefined => {
  const copy = ready.get(key);
  return copy && fileExists(copy.path) ? copy : undefined;
};

export const cacheName = (address: string) =>
  address.replace(/^.*\/notoemoji\/latest\//, '').replace(/\W+/g, '_');

const pathOf = (address: string, minLoops: number, minDurationMs: number) =>
  cachePath(`noto-once-v2/${cacheName(address)}_${minLoops}_${minDurationMs}.webp`);

export async function buildOnceUri(
  address: string,
  minLoops: number,
  minDurationMs: number,
): Promise<NotoOnceAnimation> {
  await filesReady;
  const path = pathOf(address, minLoops, minDurationMs);
  const durationMs =
    (await checkCopy(path, minLoops, minDurationMs)) ??
    (await makeCopy(address, path, minLoops, minDurationMs));
  const uri = await fileUri(path);
  if (!uri) throw new Error(`${path} no longer exists`);
  return { uri, durationMs };
}

/** Returns the duration of the copy, or null if it is missing or damaged. Deletes a damaged copy. */
async function checkCopy(path: string, minLoops: number, minDurationMs: number): Promise<number | null> {
  if (!fileExists(path)) return null;
  try {
    const bytes = await readBytes(path);
    return bytes && patchLoopCount(bytes, minLoops, minDurationMs).durationMs;
  } catch {
    await deleteFile(path);
    return null;
  }
}

async function makeCopy(address: string, path: string, minLoops: number, minDurationMs: number) {
  const response = await fetch(address);
  const picture = new Uint8Array(await response.arrayBuffer());
  const { bytes, durationMs } = patchLoopCount(picture, minLoops, minDurationMs);
  const unfinished = `${path}.part`;
  await writeBytes(unfinished, bytes);
  await moveFile(unfinished, path);
  return durationMs;
}

/** Concurrent callers share the creation of the same copy. */
function prepare(address: string, minLoops: number, minDurationMs: number): Promise<NotoOnceAnimation> {
  const key = keyOf(address, minLoops, minDurationMs);
  const known = inProgress.get(key);
  if (known) return known;
  const making = buildOnceUri(address, minLoops, minDurationMs)
    .then((animation) => {
      ready.set(key, { ...animation, path: pathOf(address, minLoops, minDurationMs) });
      return animation;
    })
    .finally(() => inProgress.delete(key));
  inProgress.set(key, making);
  return making;
}

const keyOf = (address: string, minLoops: number, minDurationMs: number) =>
  `${address}|${minLoops}|${minDurationMs}`;

/** Returns null while the copy is being created. */
export function useNotoEmojiOnceAnimation(
  emoji: string,
  enabled: boolean,
  minLoops = 1,
  minDurationMs = 0,
): NotoOnceAnimation | null {
  const address = notoEmojiWebpUrl(emoji);
  const key = keyOf(address, minLoops, minDurationMs);
  const [received, setReceived] = useState<{ key: string; animation: NotoOnceAnimation }>();
  useEffect(() => {
    if (!enabled || readyCopy(key)) return;
    let isOver = false;
    prepare(address, minLoops, minDurationMs)
      .catch(() => ({ uri: address, durationMs: 0 })) // the original may still be shown, only later
      .then((animation) => isOver || setReceived({ key, animation }));
    return () => {
      isOver = true;
    };
  }, [address, key, enabled, minLoops, minDurationMs]);
  if (!enabled) return { uri: address, durationMs: 0 };
  return readyCopy(key) ?? (received?.key === key ? received.animation : null);
}

export const useNotoEmojiOnceUri = (...wish: Parameters<typeof useNotoEmojiOnceAnimation>): string | null =>
  useNotoEmojiOnceAnimation(...wish)?.uri ?? null;
