/** Gap below a GIF. */
export const GIF_GAP = 2;
/** Maximum height, relative to the width. Taller GIFs are cropped at the top and bottom. */
const MOST_HEIGHT = 1.2;

export const gifBoxHeight = (gif: { width: number; height: number }, width: number): number =>
  width * Math.min(MOST_HEIGHT, gif.height / gif.width);
