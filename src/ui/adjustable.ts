import type { ViewProps } from 'react-native';

/** For what is changed step by step: with the arrow keys, or by the gestures of a screen reader. */
export function adjustable(step: (by: 1 | -1) => void): ViewProps {
  return {
    accessible: true,
    focusable: true,
    accessibilityRole: 'adjustable',
    accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
    onAccessibilityAction: ({ nativeEvent }) => step(nativeEvent.actionName === 'increment' ? 1 : -1),
    onKeyDown: (event) => {
      const { key } = event.nativeEvent;
      if (key !== 'ArrowDown' && key !== 'ArrowUp') return;
      event.preventDefault(); // the page would scroll
      step(key === 'ArrowDown' ? 1 : -1);
    },
  };
}
