import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';

/** A menu also opens if the position of its button is never reported. */
const MEASURE_TIMEOUT_MS = 150;
const GAP = 6;

export type ViewRef = RefObject<ComponentRef<typeof View> | null>;

/** Reports once where a menu below the button starts, as a distance from the top of `frame`. */
export function measureBelow(button: ViewRef, frame: ViewRef, onMeasured: (top?: number) => void) {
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
