import type { Insets } from 'react-native';

const sheet = document.head.appendChild(document.createElement('style'));
const addedInsets = new Set<string>();

/** Browsers have no `hitSlop`: an empty box under the control catches clicks beside it. */
export function hitArea(extent: number | Insets) {
  const {
    top = 0,
    right = 0,
    bottom = 0,
    left = 0,
  } = typeof extent === 'number' ? { top: extent, right: extent, bottom: extent, left: extent } : extent;
  const inset = [top, right, bottom, left].map((side) => `-${side}px`).join(' ');
  if (!addedInsets.has(inset)) {
    addedInsets.add(inset);
    sheet.append(`[data-hit-area="${inset}"]::before{content:"";position:absolute;inset:${inset}}`);
  }
  return { dataSet: { hitArea: inset } };
}
