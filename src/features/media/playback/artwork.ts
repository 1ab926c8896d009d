import { base64ToBytes } from '@/crypto/encoding';
import { cachePath, fileExists, getFileUri, writeBytes } from '@/platform/files';

const IMAGE_DATA_URL = /^data:image\/(\w+);base64,(.+)$/s;

/** Returns a URI for the lock screen. It cannot open data URLs, so their images are stored as files. */
export async function artworkFileUri(artwork: string | null): Promise<string | null> {
  if (!artwork) return null;
  if (/^(https?|file):/.test(artwork)) return artwork;
  const [, type, base64] = IMAGE_DATA_URL.exec(artwork) ?? [];
  if (!base64) return null;
  // Tells images apart without hashing them.
  const fingerprint = `${base64.length}-${base64.slice(-24).replace(/[^A-Za-z0-9]/g, '')}`;
  const path = cachePath(`audio-artwork/${fingerprint}.${type === 'png' ? 'png' : 'jpg'}`);
  try {
    if (!fileExists(path)) await writeBytes(path, base64ToBytes(base64));
    return await getFileUri(path);
  } catch {
    return null; // the device is full: the lock screen shows no image
  }
}
