import type { OutgoingAttachment } from '@/model/contents/attachments';
import { encodeImage, encodeImageAsBase64 } from '@/platform/image-processing';
import { takeVideoFrame } from '@/platform/video-frame';
import { createDevLogger } from '@/tools/dev-logger';

const MAX_PHOTO_SIDE = 1280;
const PHOTO_QUALITY = 0.75;
const THUMB = { width: 16, quality: 0.4 };
const POSTER = { width: 200, quality: 0.55 };
const FRAME = { atSeconds: 1, quality: 0.9 };
const MAX_SILENT_CLIP_SECONDS = 15;

const logCompression = createDevLogger('image-compress');
const log = createDevLogger('media-thumb');

export interface ImageReference {
  uri: string;
  mime: string;
  width: number | null;
  height: number | null;
}

function getResizeOptions(width: number | null, height: number | null) {
  if (!width || !height || Math.max(width, height) <= MAX_PHOTO_SIDE) return {};
  return width >= height ? { width: MAX_PHOTO_SIDE } : { height: MAX_PHOTO_SIDE };
}

/** Returns the photo as it will be sent, or the original if it cannot be encoded. GIFs stay animated. */
export async function compressImageForSend(image: ImageReference): Promise<ImageReference> {
  const { uri, mime, width, height } = image;
  if (mime === 'image/gif' || /^[^?]*\.gif(?:\?|$)/i.test(uri)) return { ...image, mime: 'image/gif' };
  try {
    const photo = await encodeImage(uri, { ...getResizeOptions(width, height), quality: PHOTO_QUALITY });
    return { ...photo, mime: 'image/jpeg' };
  } catch (error) {
    logCompression('compress failed, sending original', { error: String(error) });
    return image;
  }
}

async function captureFrame(uri: string, maxSide: number) {
  const frame = await takeVideoFrame(uri, { ...FRAME, maxSide });
  return frame && { ...frame, uri: `data:image/jpeg;base64,${frame.jpegB64}` };
}

/** Returns a tiny JPEG in base64, which is displayed blurred until the image or video has loaded. */
export async function makeMediaThumb({ uri, kind }: { uri: string; kind: string }): Promise<string | null> {
  try {
    const source = kind === 'video' ? (await captureFrame(uri, /* maxSide */ 64))?.uri : uri;
    return source ? await encodeImageAsBase64(source, THUMB) : null;
  } catch (error) {
    log('thumb skipped', { error: String(error) });
    return null;
  }
}

export type VideoExtras = Pick<OutgoingAttachment, 'thumb' | 'poster' | 'durationSeconds' | 'gif'>;

/** Returns the previews and details that are sent with a video, except those that cannot be created. */
export async function makeVideoThumbs(uri: string): Promise<VideoExtras> {
  try {
    const frame = await captureFrame(uri, /* maxSide */ 400);
    if (!frame) return {};
    const thumb = await encodeImageAsBase64(frame.uri, THUMB).catch(() => null);
    const poster = await encodeImageAsBase64(frame.uri, POSTER).catch(() => null);
    const { durationSeconds, hasSound } = frame;
    const isSilentClip = hasSound === false && durationSeconds <= MAX_SILENT_CLIP_SECONDS;
    return {
      ...(thumb && { thumb }),
      ...(poster && { poster }),
      ...(durationSeconds > 0 && {
        durationSeconds: Math.round(durationSeconds),
        ...(isSilentClip && { gif: true }),
      }),
    };
  } catch (error) {
    log('video thumbs skipped', { error: String(error) });
    return {};
  }
}
