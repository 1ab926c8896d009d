import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';

/** False while the list is hidden by another screen or the layout: its dimensions are meaningless. */
export const hasSize = ({ clientWidth, clientHeight }: HTMLElement) => clientWidth > 0 && clientHeight > 0;

/**
 * Reports when the space for the messages changes, and how far its bottom edge has moved down: the composer
 * grows, the keyboard opens, or the window gets narrower. `coveredBottom` is the part that the composer
 * covers.
 */
export function useBottomEdgeShift(
  list: RefObject<HTMLElement | null>,
  coveredBottom: number,
  footerHeight: number,
  onMove: (distance: number) => void,
) {
  const lastEdge = useRef<number>(undefined);
  const measure = useEffectEvent(() => {
    if (!list.current || !hasSize(list.current)) return;
    const edge = list.current.clientHeight - coveredBottom;
    const distance = edge - (lastEdge.current ?? edge);
    lastEdge.current = edge;
    onMove(distance);
  });
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => measure());
    observer.observe(list.current!);
    return () => observer.disconnect();
  }, [list]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: both reduce the space for the messages
  useLayoutEffect(() => measure(), [coveredBottom, footerHeight]);
}
