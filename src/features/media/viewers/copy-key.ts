import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';

/** Phones copy no pictures. */
export function useCopyKey(_layer: RefObject<ComponentRef<typeof View> | null>, _copy: () => void) {}
