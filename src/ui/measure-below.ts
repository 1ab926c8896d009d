import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';

/** A menu also opens if the position of its button is never reported. */
const MEASURE_TIMEOUT_MS = 150;
const GAP = 6;

export type Measured = RefObject<ComponentRef<typeof View> | null>;

/** Reports once where something below the button starts within the frame. */
export function measureBelow(button: Measured, frame: Measured, onMeasured: (top?: number) => void) {
  let isReported = false;
  const reportOnce = (top?: number) => {
    if (!isReported) onMeasured(top);
    isReported = true;
  };
  setTimeout(reportOnce, MEASURE_TIMEOUT_MS);
  button.current?.measureInWindow((_x, top, _width, height) =>
    frame.current?.measureInWindow((_frameX, frameTop) => reportOnce(top - frameTop + height + GAP)),
  );
}
