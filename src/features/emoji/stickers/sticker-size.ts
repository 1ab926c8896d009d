/** Length of the longer side of a sticker in a message. */
const STICKER_BOX_SIZE = 170;

export function stickerBox({ width, height }: { width: number; height: number }) {
  const scale = STICKER_BOX_SIZE / Math.max(width, height);
  return { width: width * scale, height: height * scale };
}
