import { canCopyImages, copyImage, type ImageToCopy } from '@/platform/clipboard-images';
import { openDocument } from '@/platform/open-document';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('save-file');

/** Web pages have no access to a gallery, so everything saved is a download. */
export async function saveFileToDeviceStorage(
  uri: string,
  { name, mime }: { name: string; mime: string },
): Promise<boolean> {
  try {
    await openDocument(uri, name, mime);
    return true;
  } catch (error) {
    log('downloading failed', { error: String(error) });
    return false;
  }
}

export const saveFileToDeviceGallery = saveFileToDeviceStorage;

export const isCopyImageAvailable = canCopyImages;

export async function copyImageToClipboard(image: ImageToCopy): Promise<boolean> {
  try {
    await copyImage(image);
    return true;
  } catch (error) {
    log('copying failed', { error: String(error) });
    return false;
  }
}
