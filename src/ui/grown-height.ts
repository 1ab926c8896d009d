export const INPUT_LINE_HEIGHT = 22;
/** Room above and below the text of a field that grows. */
const INPUT_VERTICAL_ROOM = 10;

/** The height of a field whose text measures `contentHeight`, between its fewest and most lines. */
export function grownHeight(contentHeight: number, minLines: number, maxLines: number): number {
  const height = contentHeight + INPUT_VERTICAL_ROOM;
  return Math.min(maxLines * INPUT_LINE_HEIGHT, Math.max(minLines * INPUT_LINE_HEIGHT, height));
}
