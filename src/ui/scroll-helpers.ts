import type { RefObject } from 'react';
import type { ViewStyle } from 'react-native';

/** Long lists have no custom scroll bar. */
export const SHOW_DESKTOP_SCROLLBAR = false;

export function scrollbarInset(_top?: number): ViewStyle | undefined {
  return undefined;
}

export function useOverlayScrollbar(_list: RefObject<unknown>, _enabled = SHOW_DESKTOP_SCROLLBAR) {}
