import { getBlobByUrl } from './file-urls';
import { deleteImage, getImageSize, renderEditedImage } from './image-processing';

/** A URI, or a promise for it while the image is downloaded. Null if that fails. */
export type ImageToCopy = string | Promise<string | null>;

export const canCopyImages = (): boolean =>
  typeof ClipboardItem !== 'undefined' && Boolean(navigator.clipboard?.write);

/** The clipboard accepts images only as PNG. */
async function convertToPng(image: ImageToCopy): Promise<Blob> {
  const uri = await image;
  if (!uri) throw new Error('the image could not be downloaded');
  const file = await getBlobByUrl(uri);
  if (file.type === 'image/png') return file;
  const size = await getImageSize(uri);
  const copy = await renderEditedImage({ uri, ...size }, size, {});
  const png = await getBlobByUrl(copy.uri);
  deleteImage(copy.uri);
  return png;
}

export async function copyImage(image: ImageToCopy): Promise<void> {
  // Called immediately, while the browser still counts the click as a user gesture. The image may follow
  // later.
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': convertToPng(image) })]);
}
