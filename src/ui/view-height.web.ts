import { useState } from 'react';
// @ts-expect-error It comes without types.
import { flushSync } from 'react-dom';

/** Measured before the view is visible and updated in the same frame: what is below does not move later. */
export function useViewHeight(initialHeight = 0) {
  const [height, setHeight] = useState(initialHeight);
  const [measure] = useState(() => {
    let lastHeight = initialHeight;
    return (view: unknown) => {
      if (!view) return; // a `View` that unmounts passes null, and does not call the returned function
      const observer = new ResizeObserver(([entry]) => {
        const { blockSize } = entry!.borderBoxSize[0]!;
        // On a hidden screen it has no height. The last one is kept for when the screen returns.
        if (blockSize === 0 || Math.abs(blockSize - lastHeight) < 0.5) return;
        lastHeight = blockSize;
        flushSync(() => setHeight(blockSize));
      });
      observer.observe(view as HTMLElement);
      return () => observer.disconnect();
    };
  });
  return { height, measureProps: { ref: measure } };
}
