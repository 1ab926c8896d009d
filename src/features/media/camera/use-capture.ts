import { useEffect, useState } from 'react';

/** Creates a capture for one screen, which releases its camera when the screen unmounts. */
export function useCapture<Capture extends { dispose(): void }>(create: () => Capture): Capture {
  const [capture] = useState(create);
  useEffect(() => capture.dispose, [capture]);
  return capture;
}
