const ZERO_WIDTH_JOINER = 0x200d;

const isExtender = (code: number) =>
  code === 0xfe0f || // emoji presentation
  code === 0xfe0e || // text presentation
  code === 0x20e3 || // keycap
  (code >= 0x1f3fb && code <= 0x1f3ff) || // skin tones
  (code >= 0x300 && code <= 0x36f); // accents

/** Two of them form a flag. */
const isFlagLetter = (code: number) => code >= 0x1f1e6 && code <= 0x1f1ff;

/**
 * Applies a backspace: deletes the selection or, without one, the whole emoji or accented letter before the
 * caret.
 */
export function deleteBackward(text: string, selectionStart: number, selectionEnd: number) {
  const start = Math.min(Math.max(selectionStart, 0), text.length);
  const end = Math.min(Math.max(selectionEnd, start), text.length);
  const cursor = end > start ? start : findClusterStart(text, start);
  return { text: text.slice(0, cursor) + text.slice(end), cursor };
}

/** Returns the start of the emoji or accented letter that ends at `end`, however many characters it has. */
function findClusterStart(text: string, end: number): number {
  let position = getPreviousPosition(text, end);
  while (position > 0) {
    const code = codeAt(text, position);
    const previous = getPreviousPosition(text, position);
    if (isExtender(code)) {
      position = previous;
    } else if (isFlagLetter(code)) {
      return isFlagLetter(codeAt(text, previous)) ? previous : position;
    } else if (codeAt(text, previous) === ZERO_WIDTH_JOINER && previous > 0) {
      position = getPreviousPosition(text, previous);
    } else {
      return position;
    }
  }
  return position;
}

const codeAt = (text: string, position: number) => text.codePointAt(position) ?? 0;

/** Returns the start of the character that ends at `end`. */
function getPreviousPosition(text: string, end: number): number {
  if (end <= 0) return 0;
  const isSurrogatePair = end >= 2 && codeAt(text, end - 2) > 0xffff;
  return isSurrogatePair ? end - 2 : end - 1;
}
