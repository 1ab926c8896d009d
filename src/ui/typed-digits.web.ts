import { useEffectEvent, useLayoutEffect } from 'react';

/** Digits of the keyboard count like those of the keypad on the screen. */
export function useTypedDigits(onDigit: (digit: string) => void) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (!/^\d$/.test(event.key) || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    onDigit(event.key);
  });
  // Not later: a lost first digit would make a wrong PIN of the right one.
  useLayoutEffect(() => {
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, []);
}
