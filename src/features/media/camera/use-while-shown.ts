import { useEffect, useState } from 'react';

/** Something of one screen that must let go of its camera when the screen goes. */
export function useWhileShown<Capture extends { leave(): void }>(create: () => Capture): Capture {
  const [capture] = useState(create);
  useEffect(() => capture.leave, [capture]);
  return capture;
}
