import { useState } from 'react';
// @ts-expect-error It comes without types.
import { flushSync } from 'react-dom';

/** Known before the view is seen, and each change of it with the same frame: what stands below does not move after it. */
export function useViewHeight() {
  const [height, setHeight] = useState(0);
  const [measure] = useState(() => (view: unknown) => {
    const observer = new ResizeObserver(([entry]) => {
      const { blockSize } = entry!.borderBoxSize[0]!;
      // On a screen that is put away it has none: there it stands as before when that comes back.
      if (blockSize > 0) flushSync(() => setHeight(blockSize));
    });
    observer.observe(view as HTMLElement);
    return () => observer.disconnect();
  });
  return { height, measured: { ref: measure } };
}
