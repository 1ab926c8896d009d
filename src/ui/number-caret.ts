import type { KeyboardTypeOptions } from 'react-native';

/** Phones keep the caret where it is. */
export function keepNumberCaret(_keyboardType?: KeyboardTypeOptions) {}
