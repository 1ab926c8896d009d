import { perAccount } from '@/core/account-store';
import { base64ToBytes } from '@/crypto/encoding';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { cachePath, deleteFile, getFileUri, writeBytes } from '@/platform/files';
import { encodeImageAsBase64 } from '@/platform/image-processing';
import { openSource } from '@/platform/stored-files';
import { createDevLogger } from '@/tools/dev-logger';
import { type AudioTags, id3TagLength, parseId3, TAG_HEADER_BYTES } from './id3';

const log = createDevLogger('audio-tags');

const MAX_TAG_BYTES = 8 * 1024 * 1024;
const MAX_SENT_CHARACTERS = 200;
const SENT_COVER = { width: 128, quality: 0.75 };

export type SentAudioTags = Pick<OutgoingAttachment, 'audioTitle' | 'audioArtist' | 'audioCover'>;

/** Each file is read once; an unreadable file counts as having no tags. */
const tagCache = perAccount(() => new Map<string, Promise<AudioTags | null>>());

export function readAudioTags(cacheKey: string, uri: string): Promise<AudioTags | null> {
  const cache = tagCache();
  const tags =
    cache.get(cacheKey) ??
    readTags(uri).catch((error) => {
      log('reading the tags failed', { error: String(error) });
      return null;
    });
  cache.set(cacheKey, tags);
  return tags;
}

/** Reads only as far as the tag reaches, because songs are large. */
async function readTags(uri: string): Promise<AudioTags | null> {
  const source = await openSource(uri);
  if (!source) return null;
  try {
    const length = Math.min(id3TagLength(await source.read(0, TAG_HEADER_BYTES)), MAX_TAG_BYTES);
    return length > TAG_HEADER_BYTES ? parseId3(await source.read(0, length)) : null;
  } finally {
    await source.close();
  }
}

/** Returns the tags that are sent with a song, for recipients who do not have the file yet. */
export async function readTagsForSend(uri: string): Promise<SentAudioTags> {
  const tags = await readAudioTags(`send:${uri}`, uri);
  if (!tags) return {};
  const audioCover = tags.cover ? await createSmallCover(tags.cover) : null;
  return {
    ...(tags.title && { audioTitle: tags.title.slice(0, MAX_SENT_CHARACTERS) }),
    ...(tags.artist && { audioArtist: tags.artist.slice(0, MAX_SENT_CHARACTERS) }),
    ...(audioCover && { audioCover }),
  };
}

let coverCount = 0;

/** Phones can only resize images that are in a file. */
async function createSmallCover(cover: string): Promise<string | null> {
  const path = cachePath(`song-cover-${Date.now()}-${++coverCount}.img`);
  try {
    await writeBytes(path, base64ToBytes(cover.slice(cover.indexOf(',') + 1)));
    const uri = await getFileUri(path);
    return uri && (await encodeImageAsBase64(uri, SENT_COVER));
  } catch (error) {
    log('making the cover failed', { error: String(error) });
    return null; // the song is sent without it
  } finally {
    await deleteFile(path).catch(() => {}); // the system clears its cache
  }
}
