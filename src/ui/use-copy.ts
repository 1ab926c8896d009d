import { useEffect, useState } from 'react';
import { setClipboard } from '@/platform/clipboard';

const CONFIRMATION_MS = 2000;

/** Copies a text. `copied` is true for a moment afterwards, for a confirmation. */
export function useCopy(text: string) {
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), CONFIRMATION_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  const copy = () =>
    setClipboard(text).then(
      () => setCopied(true),
      () => {},
    );
  return { copied, copy };
}
