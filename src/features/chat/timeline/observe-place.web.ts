import { observeElementOffset, type Virtualizer } from '@tanstack/react-virtual';
import { hasRoom } from './use-lower-edge.web';

/**
 * Tells a list where it stands. While keys scroll it, the browser moves it on right after it has told of the place before:
 * by that one the list would be put back whenever something above the view gets another height.
 */
export function observePlace<Row extends Element>(
  list: Virtualizer<HTMLDivElement, Row, string>,
  tell: (offset: number, isScrolling: boolean) => void,
) {
  let frame = 0;
  const stop = observeElementOffset(list, (offset, isScrolling) => {
    const element = list.scrollElement!;
    cancelAnimationFrame(frame);
    if (!hasRoom(element)) {
      list.isScrolling = isScrolling; // and no place: of a hidden one the browser says that it stands at its top
      return;
    }
    frame = requestAnimationFrame(() => {
      if (hasRoom(element) && element.scrollTop !== offset) tell(element.scrollTop, true);
    });
    tell(offset, isScrolling);
  });
  return () => {
    cancelAnimationFrame(frame);
    stop?.();
  };
}
