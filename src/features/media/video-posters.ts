import { perAccount } from '@/core/account-store';
import { base64ToBytes } from '@/crypto/encoding';
import { asNumber, asObject } from '@/model/contents/values';
import {
  cachePath,
  getFileUri,
  getFileUriSync,
  readText,
  readTextSync,
  writeBytes,
  writeText,
} from '@/platform/files';
import { takeVideoFrame } from '@/platform/video-frame';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';

const FRAME = { maxSide: 720, quality: 0.8 };

/**
 * An attachment id, or a name that the app has given to a recent file. Anything else could be a path to
 * another folder.
 */
const VALID_KEY = /^(?:[\w-]+|recent-[^/\\]+)$/;

export interface VideoPoster {
  uri: string;
  /** 0 if unknown. */
  durationSeconds: number;
  /** Width divided by height. */
  aspect: number | null;
}

const log = createDevLogger('video-poster');

const getCache = perAccount(() => ({
  posters: new Map<string, VideoPoster>(),
  jobs: new Map<string, Promise<VideoPoster | null>>(),
}));
/** One video at a time: many players at once would block a list full of videos. */
const enqueue = createKeyedQueue();

const imagePath = (key: string) => cachePath(`video-posters/${key}.jpg`);
const detailsPath = (key: string) => cachePath(`video-posters/${key}.json`);

/** Returns a poster that exists already. Synchronous, so that the first render can include it. */
export function getCachedVideoPosterSync(key: string): VideoPoster | null {
  const uri = VALID_KEY.test(key) ? getFileUriSync(imagePath(key)) : null;
  const { posters } = getCache();
  const poster = uri && (posters.get(key) ?? parsePoster(uri, readTextSync(detailsPath(key))));
  if (!poster) return null;
  posters.set(key, poster);
  return poster;
}

/**
 * Returns the poster of a video on this device, creating it from the frame at `atSeconds` if needed. Returns
 * null if that fails.
 */
export function ensureVideoPoster(
  key: string,
  videoUri: string,
  atSeconds: number,
): Promise<VideoPoster | null> {
  const { posters, jobs } = getCache();
  const cached = getCachedVideoPosterSync(key);
  if (cached || !VALID_KEY.test(key)) return Promise.resolve(cached);
  const pendingJob = jobs.get(key);
  if (pendingJob) return pendingJob;

  const readOrCreate = async () => {
    const poster =
      (await readPoster(key)) ?? (await enqueue('', () => createPoster(key, videoUri, atSeconds)));
    if (poster) posters.set(key, poster);
    return poster;
  };
  const job = readOrCreate()
    .catch((error) => {
      log('poster skipped', { key, error: String(error) });
      return null;
    })
    .finally(() => jobs.delete(key));
  jobs.set(key, job);
  return job;
}

async function readPoster(key: string): Promise<VideoPoster | null> {
  const uri = await getFileUri(imagePath(key));
  return uri ? parsePoster(uri, await readText(detailsPath(key))) : null;
}

/** Returns null if the details are damaged, so that the poster is created again. */
function parsePoster(uri: string, detailsText: string | null): VideoPoster | null {
  try {
    const details = asObject(JSON.parse(detailsText ?? '{}'));
    const aspect = asNumber(details?.aspect) ?? 0;
    return {
      uri,
      durationSeconds: asNumber(details?.durationSeconds) ?? 0,
      aspect: aspect > 0 ? aspect : null,
    };
  } catch {
    return null;
  }
}

async function createPoster(key: string, videoUri: string, atSeconds: number): Promise<VideoPoster | null> {
  const frame = await takeVideoFrame(videoUri, { ...FRAME, atSeconds });
  if (!frame) return null;
  const { durationSeconds, width, height } = frame;
  const aspect = width > 0 && height > 0 ? width / height : null;
  await writeBytes(imagePath(key), base64ToBytes(frame.jpegB64));
  await writeText(detailsPath(key), JSON.stringify({ durationSeconds, aspect }));
  const uri = await getFileUri(imagePath(key));
  return uri ? { uri, durationSeconds, aspect } : null;
}
