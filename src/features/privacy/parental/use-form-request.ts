import { useRef, useState } from 'react';

/** The one request of a form that runs at a time, and what is told when it failed. */
export function useFormRequest() {
  const isRunning = useRef(false); // known before the next frame: two presses are faster than that
  const [busy, setBusy] = useState(false);
  const [banner, setBanner] = useState<string | null>(null);
  const run = async (request: () => Promise<void>, explain: (reason: unknown) => string) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    setBanner(null);
    try {
      await request();
    } catch (reason) {
      setBanner(explain(reason));
    }
    isRunning.current = false;
    setBusy(false);
  };
  return { busy, banner, clearBanner: () => setBanner(null), run };
}

export type FormRequest = ReturnType<typeof useFormRequest>;
