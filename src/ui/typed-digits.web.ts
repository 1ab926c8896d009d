import { useEffectEvent, useLayoutEffect } from 'react';

/** Treats digits typed on a keyboard like those of the keypad on the screen. */
export function useTypedDigits(onDigit: (digit: string) => void) {
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    if (!/^\d$/.test(event.key) || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    onDigit(event.key);
  });
  // Must not run later: losing the first digit would turn the right PIN into a wrong one.
  useLayoutEffect(() => {
    window.addEventListener('keydown', handleKey);
    return () => window.removeEventListener('keydown', handleKey);
  }, []);
}
