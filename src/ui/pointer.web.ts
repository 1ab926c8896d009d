import { useEffect, useEffectEvent } from 'react';
import type { PressableProps, ViewStyle } from 'react-native';
import { LAYER_SELECTOR } from './layer-mark';
import { suppressClickAfterDrag, suppressClickAfterPress } from './suppress-click';

// Every message calls this, and more than once, so all share one query, which follows the device.
const mouse = window.matchMedia('(hover: hover) and (pointer: fine)');

export function isMouseDevice(): boolean {
  return mouse.matches;
}

export function arrowCursor(on: boolean): ViewStyle | undefined {
  return on ? ({ cursor: 'default' } as unknown as ViewStyle) : undefined;
}

export interface PointerPosition {
  pageX: number;
  pageY: number;
}

export function rightClick(
  handler: ((position: PointerPosition) => void) | null | undefined,
): Partial<PressableProps> {
  if (!handler) return {};
  const onContextMenu = (event: PointerEvent) => {
    event.preventDefault(); // the browser's menu must not cover ours
    if (event.pointerType === 'touch') suppressClickAfterPress();
    handler(event);
  };
  return { onContextMenu } as Partial<PressableProps>;
}

/** `onPressIn` fires 50 ms later, once a touch cannot start scrolling. A mouse scrolls without pressing. */
export function pressStartProps(handler: () => void): Partial<PressableProps> {
  return isMouseDevice() ? { onPointerDown: handler } : { onPressIn: handler };
}

export function useDismissOnOutsidePress(onClose: (() => void) | null) {
  const close = useEffectEvent(() => onClose?.());
  useEffect(() => {
    const handlePointerDown = (event: PointerEvent) => {
      const target = event.target as Element;
      if (target.closest(LAYER_SELECTOR)) return;
      close();
      // On the backdrop of a dialog that contains the layer, the click would also close the dialog.
      if (target.nextElementSibling?.matches(LAYER_SELECTOR)) suppressClickAfterDrag();
    };
    document.addEventListener('pointerdown', handlePointerDown, true);
    return () => document.removeEventListener('pointerdown', handlePointerDown, true);
  }, []);
}
