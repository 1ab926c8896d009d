import type { ComponentRef, RefObject } from 'react';
import type { View } from 'react-native';

/** On phones, images cannot be copied. */
export function useCopyShortcut(_layer: RefObject<ComponentRef<typeof View> | null>, _copy: () => void) {}
