import { bytesToBase64 } from '@/crypto/encoding';
import { cachePath, deleteFile, readBytes, writeBytes } from '@/platform/files';
import { encodeImageAsBase64 } from '@/platform/image-processing';

const WIDTH = 800;
const QUALITIES = [0.8, 0.65, 0.5];
/** Length of the base64 text. */
const MAX_CHARACTERS = 330_000;

/** Returns null for a photo that cannot be read, or stays too large. */
export async function readContactPhotoAsDataUri(uri: string): Promise<string | null> {
  // Other apps only grant brief access to their files.
  const copy = uri.startsWith('content://')
    ? cachePath(`contact-photo-${Date.now()}-${Math.floor(Math.random() * 1_000_000)}.jpg`)
    : null;
  try {
    if (copy) {
      const bytes = await readBytes(uri);
      if (!bytes) return null;
      await writeBytes(copy, bytes);
    }
    const readableUri = copy ?? uri;
    const text = (await encodeWithinLimit(readableUri)) ?? (await readWithinLimit(readableUri));
    return text && `data:image/jpeg;base64,${text}`;
  } catch {
    return null; // the contact is shown without a photo
  } finally {
    if (copy) await deleteFile(copy).catch(() => {}); // the system clears the cache folder, too
  }
}

async function encodeWithinLimit(uri: string): Promise<string | null> {
  for (const quality of QUALITIES) {
    const text = await encodeImageAsBase64(uri, { width: WIDTH, quality }).catch(() => null);
    if (!text) return null;
    if (text.length <= MAX_CHARACTERS) return text;
  }
  return null;
}

async function readWithinLimit(uri: string): Promise<string | null> {
  const bytes = await readBytes(uri);
  if (!bytes || Math.ceil(bytes.length / 3) * 4 > MAX_CHARACTERS) return null;
  return bytesToBase64(bytes);
}
