import { type ComponentRef, useRef } from 'react';
import type { TextInput } from 'react-native';

/** Phones dial by the keys on the screen, which write at the end. */
export function useNumberCaret(_number: string) {
  return { ref: useRef<ComponentRef<typeof TextInput>>(null), keepCaret() {} };
}
