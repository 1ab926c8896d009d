import type { Insets } from 'react-native';

const sheet = document.head.appendChild(document.createElement('style'));
const known = new Set<string>();

/** Browsers have no `hitSlop`: an empty box under the control catches clicks beside it. */
export function hitArea(room: number | Insets) {
  const {
    top = 0,
    right = 0,
    bottom = 0,
    left = 0,
  } = typeof room === 'number' ? { top: room, right: room, bottom: room, left: room } : room;
  const inset = [top, right, bottom, left].map((side) => `-${side}px`).join(' ');
  if (!known.has(inset)) {
    known.add(inset);
    sheet.append(`[data-hit-area="${inset}"]::before{content:"";position:absolute;inset:${inset}}`);
  }
  return { dataSet: { hitArea: inset } };
}
