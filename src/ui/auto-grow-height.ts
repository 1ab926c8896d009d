export const INPUT_LINE_HEIGHT = 22;
/** Space above and below the text of a growing field. */
const INPUT_VERTICAL_PADDING = 10;

/** Returns the height of a field whose text is `contentHeight` high, limited by its number of lines. */
export function autoGrowHeight(contentHeight: number, minLines: number, maxLines: number): number {
  const height = contentHeight + INPUT_VERTICAL_PADDING;
  return Math.min(maxLines * INPUT_LINE_HEIGHT, Math.max(minLines * INPUT_LINE_HEIGHT, height));
}
