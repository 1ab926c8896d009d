import type { KeyboardTypeOptions } from 'react-native';

/** Phones leave the caret where it is. */
export function keepNumberCaret(_keyboardType?: KeyboardTypeOptions) {}
