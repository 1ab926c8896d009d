import type { ImageToCopy } from '@/platform/clipboard-images';
import { addToGallery, ensureGalleryPermission, isGalleryAvailable } from '@/platform/gallery';
import { createDevLogger } from '@/tools/dev-logger';
import { saveToKestrupFolder } from './downloads-folder';

interface NamedFile {
  name: string;
  mime: string;
}

const ALBUM = 'Kestrup';
const MAX_ATTEMPTS = 3;
const RETRY_DELAY_MS = 350;

const log = createDevLogger('save-file');
const waitBeforeRetry = () => new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));

/** Some systems accept an escaped URI, others only the plain path. */
async function addByUriOrPath(uri: string) {
  try {
    await addToGallery(uri, ALBUM);
  } catch (error) {
    if (!uri.startsWith('file://')) throw error;
    await addToGallery(decodeURIComponent(uri.slice('file://'.length)), ALBUM);
  }
}

/** Adds an image or video to the device's gallery. Returns whether it worked. */
export async function saveFileToDeviceGallery(uri: string, _file: NamedFile): Promise<boolean> {
  if (!isGalleryAvailable()) return false;
  // The result is ignored: some systems let an app add images without permission to read them.
  await ensureGalleryPermission();
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    try {
      await addByUriOrPath(uri);
      return true;
    } catch (error) {
      log('the gallery rejected the file', { attempt, error: String(error) });
      await waitBeforeRetry();
    }
  }
  return false;
}

/** Saves a file to the downloads, and images to the gallery as well. Returns whether the file was saved. */
export async function saveFileToDeviceStorage(uri: string, file: NamedFile): Promise<boolean> {
  if (!(await saveToKestrupFolder(uri, file))) return false;
  // Users look for images in the gallery, too. The file is saved even if this fails.
  if (file.mime.startsWith('image/') && isGalleryAvailable() && (await ensureGalleryPermission())) {
    await addToGallery(uri).catch((error) => log('adding to the gallery failed', { error: String(error) }));
  }
  return true;
}

/** On phones, only text can be copied. */
export const isCopyImageAvailable = (): boolean => false;

export const copyImageToClipboard = async (_image: ImageToCopy): Promise<boolean> => false;
