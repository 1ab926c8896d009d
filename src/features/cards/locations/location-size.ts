const MAX_WIDTH = 300;
const DEFAULT_WIDTH = 260;
const HEIGHT_TO_WIDTH = 0.62;

/** Returns the size of the map in a message. */
export function locationMapSize(maxWidth = DEFAULT_WIDTH) {
  const width = Math.min(MAX_WIDTH, maxWidth);
  return { width, height: Math.round(width * HEIGHT_TO_WIDTH) };
}
