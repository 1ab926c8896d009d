import { useEffect, useState } from 'react';

/** Whether anybody has pressed or written anything here since. Many pages are opened, looked at and left. */
export function useIsPageUsed(): boolean {
  const [isUsed, setUsed] = useState(false);
  useEffect(() => {
    const ended = new AbortController();
    for (const event of ['focusin', 'input']) {
      addEventListener(event, () => setUsed(true), { once: true, signal: ended.signal }); // browsers fill in fields
    }
    return () => ended.abort();
  }, []);
  return isUsed;
}
