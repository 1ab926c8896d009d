import { startTransition, useEffect, useState } from 'react';

/** False for what is drawn first, true right after. Of a screen that is drawn before it opens, only the first part is. */
export function useIsShown(): boolean {
  const [isShown, setShown] = useState(false);
  useEffect(() => startTransition(() => setShown(true)), []);
  return isShown;
}
