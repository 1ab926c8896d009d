import type { PressableProps } from 'react-native';

/** On phones a press leaves the field alone. */
export const keepFocusOnPress: Partial<PressableProps> = {};
