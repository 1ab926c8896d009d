import { useState } from 'react';
// @ts-expect-error It comes without types.
import { flushSync } from 'react-dom';

/** Measured before the view is visible and updated in the same frame: what is below does not move later. */
export function useViewHeight() {
  const [height, setHeight] = useState(0);
  const [measure] = useState(() => (view: unknown) => {
    const observer = new ResizeObserver(([entry]) => {
      const { blockSize } = entry!.borderBoxSize[0]!;
      // On a hidden screen it has no height. The last one is kept for when the screen returns.
      if (blockSize > 0) flushSync(() => setHeight(blockSize));
    });
    observer.observe(view as HTMLElement);
    return () => observer.disconnect();
  });
  return { height, measureProps: { ref: measure } };
}
