const MAX_WIDTH = 300;
const DEFAULT_WIDTH = 260;

/** Returns the size of the map in a message. */
export function locationMapSize(maxWidth = DEFAULT_WIDTH) {
  const width = Math.min(MAX_WIDTH, maxWidth);
  return { width, height: Math.round(width * 0.62) };
}
