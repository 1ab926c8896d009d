/** Below it. */
export const GIF_GAP = 2;
/** Of its width: what is higher is cut off at the top and at the bottom. */
const MOST_HEIGHT = 1.2;

export const gifBoxHeight = (gif: { width: number; height: number }, width: number): number =>
  width * Math.min(MOST_HEIGHT, gif.height / gif.width);
