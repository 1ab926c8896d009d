const MOST_WIDTH = 300;
const USUAL_WIDTH = 260;

/** Returns the size of the map in a message. */
export function locationMapSize(maxWidth = USUAL_WIDTH) {
  const width = Math.min(MOST_WIDTH, maxWidth);
  return { width, height: Math.round(width * 0.62) };
}
