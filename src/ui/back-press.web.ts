import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';

/** Open layers, the topmost last: only that one hears the key. */
const layers: (() => void)[] = [];

function hearKey(event: KeyboardEvent) {
  const top = layers.at(-1);
  if (event.key !== 'Escape' || event.isComposing || !top) return;
  event.preventDefault();
  event.stopPropagation(); // a modal window around the layer must stay open
  top();
}

export function useBackPress(active: boolean, onBack: () => void) {
  const handle = useEffectEvent(onBack);
  useEffect(() => {
    if (!active) return;
    const layer = () => handle();
    if (layers.push(layer) === 1) document.addEventListener('keydown', hearKey, true);
    return () => {
      layers.splice(layers.indexOf(layer), 1);
      if (layers.length === 0) document.removeEventListener('keydown', hearKey, true);
    };
  }, [active]);
}

export function useBackHaptics() {}

export const useEscapeKey = useBackPress;

export function useLayerFocus(layer: RefObject<ComponentRef<typeof View> | null>) {
  useEffect(() => {
    const before = document.activeElement;
    const element = layer.current as unknown as HTMLElement | null;
    element?.focus({ preventScroll: true });
    return () => {
      // Later, because a modal window around the layer still holds the focus. Whoever took it meanwhile keeps it.
      setTimeout(() => {
        if (document.activeElement === document.body && before instanceof HTMLElement) {
          before.focus({ preventScroll: true });
        }
      });
    };
  }, [layer]);
}
