import { type ComponentRef, useRef } from 'react';
import type { View } from 'react-native';

/** Nothing is dropped on a phone. */
export function useFileDrop(_onDrop: ((files: File[]) => void) | null) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  return { ref, isOver: false };
}
