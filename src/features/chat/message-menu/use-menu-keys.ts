import { type ComponentRef, type RefObject, useRef } from 'react';
import type { View } from 'react-native';

export type MenuRef = RefObject<ComponentRef<typeof View> | null>;

/** Menus on phones are touched. */
export function useMenuKeys(): MenuRef {
  return useRef(null);
}
