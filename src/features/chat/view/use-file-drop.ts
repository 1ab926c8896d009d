import { type ComponentRef, useRef } from 'react';
import type { View } from 'react-native';

/** Phones have no drag and drop. */
export function useFileDrop(_onDrop: ((files: File[]) => void) | null) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  return { ref, isDragOver: false };
}
