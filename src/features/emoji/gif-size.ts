/** Gap below a GIF. */
export const GIF_GAP = 2;
/** Maximum height, relative to the width. Taller GIFs are cropped at the top and bottom. */
const MAX_HEIGHT_RATIO = 1.2;

export const gifBoxHeight = (gif: { width: number; height: number }, width: number): number =>
  width * Math.min(MAX_HEIGHT_RATIO, gif.height / gif.width);
