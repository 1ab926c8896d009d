import { fileBehind } from './picked-files';
import { deletePicture, getImageSize, paintPicture } from './pictures';

export const canCopyPictures = (): boolean =>
  typeof ClipboardItem !== 'undefined' && Boolean(navigator.clipboard?.write);

/** The clipboard accepts images only as PNG. */
async function asPng(uri: string): Promise<Blob> {
  const file = await fileBehind(uri);
  if (file.type === 'image/png') return file;
  const size = await getImageSize(uri);
  const copy = await paintPicture({ uri, ...size }, size, {});
  const png = await fileBehind(copy.uri);
  deletePicture(copy.uri);
  return png;
}

export async function copyPicture(uri: string): Promise<void> {
  // Called immediately, while the browser still counts the click as a user gesture. The image may follow
  // later.
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': asPng(uri) })]);
}
