import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';

interface Layer {
  leave(): void;
  /** Open before the layer was: any other modal window lies above it. */
  windowsBelow: ReadonlySet<Element>;
}

/** Open layers, the topmost last: only that one hears the key. */
const layers: Layer[] = [];

const modalWindows = () => [...document.querySelectorAll('[aria-modal="true"]')];

function hearKey(event: KeyboardEvent) {
  const top = layers.at(-1);
  if (event.key !== 'Escape' || event.isComposing || !top) return;
  // A modal window closes by itself, when the key is let go.
  if (modalWindows().some((window) => !top.windowsBelow.has(window))) return;
  event.preventDefault();
  event.stopPropagation();
  document.addEventListener('keyup', keepFromWindows, true);
  top.leave();
}

/** The key has closed a layer: the modal window around that stays open. */
function keepFromWindows(event: KeyboardEvent) {
  if (event.key !== 'Escape') return;
  event.stopPropagation();
  document.removeEventListener('keyup', keepFromWindows, true);
}

export function useBackPress(active: boolean, onBack: () => void) {
  const handle = useEffectEvent(onBack);
  useEffect(() => {
    if (!active) return;
    const layer = { leave: () => handle(), windowsBelow: new Set(modalWindows()) };
    if (layers.push(layer) === 1) document.addEventListener('keydown', hearKey, true);
    return () => {
      layers.splice(layers.indexOf(layer), 1);
      if (layers.length === 0) document.removeEventListener('keydown', hearKey, true);
    };
  }, [active]);
}

/** The layers have heard the key themselves. */
export function passBackPress() {}

export function useBackHaptics() {}

export const useEscapeKey = useBackPress;

export function useLayerFocus(layer: RefObject<ComponentRef<typeof View> | null>, openerId?: string) {
  useEffect(() => {
    const before = document.activeElement;
    const element = layer.current as unknown as HTMLElement | null;
    if (!element?.contains(before)) element?.focus({ preventScroll: true }); // or a field of its own has it
    return () => {
      // Later, because a modal window around the layer still holds the focus. Whoever took it meanwhile keeps it.
      setTimeout(() => {
        if (document.activeElement !== document.body) return;
        const opener = before?.isConnected ? before : openerId && document.getElementById(openerId);
        if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
      });
    };
  }, [layer, openerId]);
}

const STEPS: Record<string, 1 | -1> = { Tab: 1, ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

export function useLayerKeys(layer: RefObject<ComponentRef<typeof View> | null>) {
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    const move = (event: KeyboardEvent) => {
      const step = event.key === 'Tab' && event.shiftKey ? -1 : STEPS[event.key];
      if (!element || !step) return;
      event.preventDefault();
      const buttons = [...element.querySelectorAll<HTMLElement>('[tabindex="0"]')];
      const current = buttons.indexOf(document.activeElement as HTMLElement);
      const from = current < 0 && step < 0 ? 0 : current; // the layer itself has the focus at first
      buttons.at((from + step) % buttons.length)?.focus();
    };
    element?.addEventListener('keydown', move);
    return () => element?.removeEventListener('keydown', move);
  }, [layer]);
}
