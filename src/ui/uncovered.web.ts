/**
 * Fractions of the width. Something that covers only part of an element, such as a small call, leaves the
 * rest visible.
 */
const SAMPLE_POSITIONS = [0.5, 0.2, 0.8];

/** Returns whether an element is visible at `y` below its top, with nothing else over it. */
export function isUncovered(element: Element, y: number): boolean {
  const { left, top, width } = element.getBoundingClientRect();
  return SAMPLE_POSITIONS.some((fraction) => {
    const topElement = document.elementFromPoint(left + fraction * width, top + y);
    return (
      topElement !== null &&
      (element.contains(topElement) || topElement.closest('[data-see-through]') !== null)
    );
  });
}
