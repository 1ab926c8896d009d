import { useEffect, useState } from 'react';
import { Keyboard } from 'react-native';

/** Returns the top edge of the on-screen keyboard, from the top of the window; null while it is closed. */
export function useKeyboardTop(): number | null {
  const [top, setTop] = useState(() => (Keyboard.isVisible() ? (Keyboard.metrics()?.screenY ?? null) : null));
  useEffect(() => {
    const showSubscription = Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) =>
      setTop(endCoordinates.height > 0 ? endCoordinates.screenY : null),
    );
    const hideSubscription = Keyboard.addListener('keyboardDidHide', () => setTop(null));
    return () => {
      showSubscription.remove();
      hideSubscription.remove();
    };
  }, []);
  return top;
}
