import { useEffect, useRef } from 'react';
import type { ScrollViewProps } from 'react-native';
import { useStableCallback } from '@/ui/use-stable-callback';
import type { ListDragHandlers } from './use-list-drag-events';

/** A wheel that has not turned for this long counts as released. */
const WHEEL_IDLE_MS = 200;

/** Browsers report no drags, so touches are tracked, and a run of wheel events counts as one drag. */
export function useListDragEvents(listeners: ListDragHandlers): ScrollViewProps {
  const onTouch = useStableCallback(listeners.onScrollTouch);
  const onRelease = useStableCallback(listeners.onScrollRelease);
  const isDragged = useRef(false);
  const idleTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(idleTimer.current), []);

  const drag = () => {
    clearTimeout(idleTimer.current);
    if (!isDragged.current) onTouch();
    isDragged.current = true;
  };
  const release = () => {
    if (isDragged.current) onRelease();
    isDragged.current = false;
  };
  const onWheel = () => {
    drag();
    idleTimer.current = setTimeout(release, WHEEL_IDLE_MS);
  };
  return { onTouchMove: drag, onTouchEnd: release, onTouchCancel: release, onWheel } as ScrollViewProps;
}
