import { getDocumentAsync } from 'expo-document-picker';
import { createFileUrl } from './file-urls';
import { getImageSize } from './image-processing';
import type { ImageDimensions } from './image-types';
import type { PickedFile } from './pickers-types';

/**
 * `type` is what the file dialog shows first, but users can choose any file. Returns nothing if they cancel.
 */
async function pick(type: string | string[], multiple: boolean): Promise<PickedFile[]> {
  const { assets } = await getDocumentAsync({ type, multiple, base64: false });
  return (assets ?? []).map(({ uri, mimeType: mime, name, size, file }) => {
    URL.revokeObjectURL(uri); // its type would let a page run
    return { uri: createFileUrl(file!), mime, name, size };
  });
}

export const pickDocuments = () => pick('*/*', /* multiple */ true);

export const pickSound = async (): Promise<PickedFile | null> =>
  (await pick('audio/*', /* multiple */ false))[0] ?? null;

/** Files that are not images have a size of 0 × 0, like images that cannot be drawn. */
export async function pickImages(maxCount: number): Promise<PickedFile[]> {
  const files = await pick('image/*', maxCount > 1);
  return Promise.all(files.map(withImageSize));
}

export async function pickImagesAndVideos(maxCount: number): Promise<PickedFile[]> {
  const files = await pick(['image/*', 'video/*'], maxCount > 1);
  return Promise.all(
    files.map(async (file) =>
      file.mime?.startsWith('video/') ? { ...file, ...(await getVideoSize(file.uri)) } : withImageSize(file),
    ),
  );
}

/** Returns the whole image: `encodeSquareAsBase64` crops it. */
export const pickSquareImage = async (): Promise<PickedFile | null> => (await pickImages(1))[0] ?? null;

const NOT_DRAWABLE: ImageDimensions = { width: 0, height: 0 };

async function withImageSize(file: PickedFile): Promise<PickedFile> {
  // Some browsers also load documents and videos as images.
  const mayBeImage = !file.mime || file.mime.startsWith('image/');
  const size = mayBeImage ? await getImageSize(file.uri).catch(() => NOT_DRAWABLE) : NOT_DRAWABLE;
  return { ...file, ...size };
}

function getVideoSize(uri: string): Promise<ImageDimensions> {
  const video = document.createElement('video');
  return new Promise((resolve) => {
    video.onloadedmetadata = () => resolve({ width: video.videoWidth, height: video.videoHeight });
    video.onerror = () => resolve(NOT_DRAWABLE);
    video.preload = 'metadata';
    video.src = uri;
  });
}
