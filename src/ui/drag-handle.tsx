import type { ReactElement } from 'react';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';

/** All three callbacks are worklets. */
export interface DragHandleProps {
  onStart: () => void;
  /** Distance from the start of the drag, downwards. */
  onDrag: (distance: number) => void;
  onEnd: () => void;
  children: ReactElement;
}

/** Makes its child the handle of a vertical drag that does not wait for the JavaScript thread. */
export function DragHandle({ onStart, onDrag, onEnd, children }: DragHandleProps) {
  const pan = usePanGesture({
    minDistance: 0,
    onActivate: () => {
      'worklet';
      onStart();
    },
    onUpdate: ({ translationY }) => {
      'worklet';
      onDrag(translationY);
    },
    onDeactivate: () => {
      'worklet';
      onEnd();
    },
  });
  return <GestureDetector gesture={pan}>{children}</GestureDetector>;
}
