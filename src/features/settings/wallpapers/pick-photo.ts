import { base64ToBytes } from '@/crypto/encoding';
import { ImagePickerUnavailableError } from '@/features/media/avatar/pick-avatar';
import { deleteFile, documentPath, writeBytes } from '@/platform/files';
import { hasImageModules } from '@/platform/image-modules';
import { encodeImageAsBase64, getImageSize } from '@/platform/image-processing';
import { pickImages } from '@/platform/pickers';
import type { ThemeScheme } from '@/store/theme-store';

export { ImagePickerUnavailableError };

const MAX_WIDTH = 1080;
const QUALITY = 0.85;

/** Saves the picked photo in place of `previousPath`. Returns its path, or null if none was picked. */
export async function pickWallpaperPhoto(
  scheme: ThemeScheme,
  previousPath: string | null,
): Promise<string | null> {
  if (!hasImageModules()) throw new ImagePickerUnavailableError();
  const [photo] = await pickImages(1);
  if (!photo) return null;
  const width = photo.width || (await getImageSize(photo.uri)).width;
  const jpeg = await encodeImageAsBase64(photo.uri, {
    quality: QUALITY,
    ...(width > MAX_WIDTH ? { width: MAX_WIDTH } : null),
  });
  if (!jpeg) throw new Error('the photo could not be encoded');
  const path = documentPath(`wallpapers/${scheme}-${Date.now()}.jpg`);
  await writeBytes(path, base64ToBytes(jpeg));
  if (previousPath) await deleteFile(previousPath).catch(() => {}); // on failure it is left behind
  return path;
}
