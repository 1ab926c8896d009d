/** Parts of the width. What lies over a piece of an element, as a small call does, leaves the rest of it in sight. */
const ACROSS = [0.5, 0.2, 0.8];

/** Whether an element can be seen so far below its top: nothing else lies there above it. */
export function isUncovered(element: Element, y: number): boolean {
  const { left, top, width } = element.getBoundingClientRect();
  return ACROSS.some((part) => {
    const found = document.elementFromPoint(left + part * width, top + y);
    return found !== null && (element.contains(found) || found.closest('[data-see-through]') !== null);
  });
}
