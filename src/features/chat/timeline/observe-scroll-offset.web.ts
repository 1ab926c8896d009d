import { observeElementOffset, type Virtualizer } from '@tanstack/react-virtual';
import { hasSize } from './use-bottom-edge-shift.web';

/**
 * Reports the scroll offset to a list. With keyboard scrolling, browsers move the list again right after
 * reporting an offset. With the outdated offset, the list would jump back whenever something above the view
 * resizes.
 */
export function observeScrollOffset<Row extends Element>(
  list: Virtualizer<HTMLDivElement, Row, string>,
  notify: (offset: number, isScrolling: boolean) => void,
) {
  let frame = 0;
  const stop = observeElementOffset(list, (offset, isScrolling) => {
    const element = list.scrollElement!;
    cancelAnimationFrame(frame);
    if (!hasSize(element)) {
      list.isScrolling = isScrolling; // but no offset: browsers report a hidden list as scrolled to the top
      return;
    }
    frame = requestAnimationFrame(() => {
      if (hasSize(element) && element.scrollTop !== offset) notify(element.scrollTop, /* isScrolling */ true);
    });
    notify(offset, isScrolling);
  });
  return () => {
    cancelAnimationFrame(frame);
    stop?.();
  };
}
