import { type ComponentRef, useRef } from 'react';
import type { TextInput } from 'react-native';

/** Phones leave the caret where it is. */
export function useNumberCaret(_number: string) {
  return { ref: useRef<ComponentRef<typeof TextInput>>(null), keepCaret() {} };
}

export const isNumberField = (_keyboardType: unknown) => false;
