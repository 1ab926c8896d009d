import type { PressableProps } from 'react-native';

/** A pressed button would take the focus and the selection away from the text. */
export const keepFocusOnPress = {
  onMouseDown: (event: Event) => event.preventDefault(),
} as Partial<PressableProps>;
