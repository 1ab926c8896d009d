import { useEffect, useState } from 'react';

/** Creates a capture for one screen, which releases its camera when the screen unmounts. */
export function useCapture<Capture extends { leave(): void }>(create: () => Capture): Capture {
  const [capture] = useState(create);
  useEffect(() => capture.leave, [capture]);
  return capture;
}
