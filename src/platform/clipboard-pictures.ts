import { fileBehind } from './picked-files';

export const canCopyPictures = (): boolean =>
  typeof ClipboardItem !== 'undefined' && Boolean(navigator.clipboard?.write);

/** The clipboard takes pictures as PNG only. */
async function asPng(uri: string): Promise<Blob> {
  const file = await fileBehind(uri);
  if (file.type === 'image/png') return file;
  const picture = await createImageBitmap(file);
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d')!.drawImage(picture, 0, 0);
  picture.close();
  return canvas.convertToBlob();
}

export async function copyPicture(uri: string): Promise<void> {
  // Asked for at once, while the browser still knows of the click; the picture may come later.
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': asPng(uri) })]);
}
