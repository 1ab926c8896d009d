import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';

/** False while the list is hidden, behind another screen or by the layout: its measures mean nothing then. */
export const hasRoom = ({ clientWidth, clientHeight }: HTMLElement) => clientWidth > 0 && clientHeight > 0;

/**
 * Tells when there is another room for the messages, and how far its lower edge has sunk: the composer grows, the
 * keyboard opens, the window gets narrower. `endRoom` is what the composer covers of it.
 */
export function useLowerEdge(
  list: RefObject<HTMLElement | null>,
  endRoom: number,
  footerHeight: number,
  onMove: (sunk: number) => void,
) {
  const edge = useRef<number>(undefined);
  const look = useEffectEvent(() => {
    if (!list.current || !hasRoom(list.current)) return;
    const before = edge.current;
    edge.current = list.current.clientHeight - endRoom;
    onMove(edge.current - (before ?? edge.current));
  });
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => look());
    observer.observe(list.current!);
    return () => observer.disconnect();
  }, [list]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: both take room from the messages
  useLayoutEffect(() => look(), [endRoom, footerHeight]);
}
