import { getBlobByUrl } from './file-urls';
import { deleteImage, getImageSize, renderEditedImage } from './image-processing';

export const canCopyImages = (): boolean =>
  typeof ClipboardItem !== 'undefined' && Boolean(navigator.clipboard?.write);

/** The clipboard accepts images only as PNG. */
async function convertToPng(uri: string): Promise<Blob> {
  const file = await getBlobByUrl(uri);
  if (file.type === 'image/png') return file;
  const size = await getImageSize(uri);
  const copy = await renderEditedImage({ uri, ...size }, size, {});
  const png = await getBlobByUrl(copy.uri);
  deleteImage(copy.uri);
  return png;
}

export async function copyImage(uri: string): Promise<void> {
  // Called immediately, while the browser still counts the click as a user gesture. The image may follow
  // later.
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': convertToPng(uri) })]);
}
