import type { ViewProps } from 'react-native';

/** Returns the props of a control that is adjusted stepwise, by arrow keys or screen reader gestures. */
export function adjustableProps(step: (direction: 1 | -1) => void): ViewProps {
  return {
    accessible: true,
    focusable: true,
    accessibilityRole: 'adjustable',
    accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
    onAccessibilityAction: ({ nativeEvent }) => step(nativeEvent.actionName === 'increment' ? 1 : -1),
    onKeyDown: (event) => {
      const { key } = event.nativeEvent;
      if (key !== 'ArrowDown' && key !== 'ArrowUp') return;
      event.preventDefault(); // otherwise the page would scroll
      step(key === 'ArrowDown' ? 1 : -1);
    },
  };
}
