import { useEffect, useRef } from 'react';
import type { DragHandleProps } from './drag-handle';
import { useStableCallback } from './use-stable-callback';

/**
 * Listens on the whole window: browsers release the pointer of an element that moves within the document, as
 * the dragged row does whenever it changes places with another one.
 */
export function DragHandle({ children, ...listeners }: DragHandleProps) {
  const onStart = useStableCallback(listeners.onStart);
  const onDrag = useStableCallback(listeners.onDrag);
  const onEnd = useStableCallback(listeners.onEnd);
  const stop = useRef(() => {});
  useEffect(() => () => stop.current(), []);

  const start = (down: React.PointerEvent) => {
    if (down.button !== 0) return;
    const { pointerId, clientY } = down;
    const move = (event: PointerEvent) => {
      if (event.pointerId === pointerId) onDrag(event.clientY - clientY);
    };
    const end = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      stop.current();
      onEnd();
    };
    stop.current = () => {
      window.removeEventListener('pointermove', move);
      window.removeEventListener('pointerup', end);
      window.removeEventListener('pointercancel', end);
    };
    window.addEventListener('pointermove', move);
    window.addEventListener('pointerup', end);
    window.addEventListener('pointercancel', end);
    onStart();
  };

  return (
    <div
      onPointerDown={start}
      style={{
        display: 'flex',
        alignSelf: 'stretch',
        touchAction: 'none',
        userSelect: 'none',
        cursor: 'grab',
      }}
    >
      {children}
    </div>
  );
}
