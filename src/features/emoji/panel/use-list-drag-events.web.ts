import { useEffect, useRef } from 'react';
import type { ScrollViewProps } from 'react-native';
import { useStableCallback } from '@/ui/use-stable-callback';
import type { ListDragHandlers } from './use-list-drag-events';

/** A wheel that has not turned for this long counts as released. */
const QUIET_MS = 200;

/** Browsers report no drags, so touches are tracked, and a run of wheel events counts as one drag. */
export function useListDragEvents(listeners: ListDragHandlers): ScrollViewProps {
  const onTouch = useStableCallback(listeners.onScrollTouch);
  const onRelease = useStableCallback(listeners.onScrollRelease);
  const isDragged = useRef(false);
  const quiet = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(quiet.current), []);

  const drag = () => {
    clearTimeout(quiet.current);
    if (!isDragged.current) onTouch();
    isDragged.current = true;
  };
  const release = () => {
    if (isDragged.current) onRelease();
    isDragged.current = false;
  };
  const onWheel = () => {
    drag();
    quiet.current = setTimeout(release, QUIET_MS);
  };
  return { onTouchMove: drag, onTouchEnd: release, onTouchCancel: release, onWheel } as ScrollViewProps;
}
