import { type ComponentRef, type RefObject, useContext, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';
import { useIsLeft } from './cover';
import { useSteadyLayout } from './steady-layout';
import { createLayers, type WindowLayers, WindowLayersContext } from './window-layers';

type LayerRef = RefObject<ComponentRef<typeof View> | null>;

const page = createLayers();
/** The page and the modal windows above it, the topmost last: only its topmost layer hears the way back. */
const windows: WindowLayers[] = [page];

const leaveOnTop = () => windows.at(-1)!.leave();

function hearKey(event: KeyboardEvent) {
  const leave = leaveOnTop();
  if (event.key !== 'Escape' || event.isComposing || !leave) return;
  event.preventDefault(); // the close watcher would hear it, too
  event.stopPropagation();
  leave();
}

/** On phones, browsers that have it take their way back to it, and not to the page before. */
let watcher: CloseWatcher | null = null;

/** One for all layers: several that are made without a press between them would close together. */
function watchWayBack() {
  if (!('CloseWatcher' in window) || Boolean(leaveOnTop()) === Boolean(watcher)) return;
  watcher?.destroy();
  watcher = leaveOnTop() ? new CloseWatcher() : null;
  watcher?.addEventListener('close', () => {
    watcher = null;
    leaveOnTop()?.();
    watchWayBack(); // it hears one press only, and the layer may have gone but a step back
  });
}

function open(layers: WindowLayers, leave: () => void) {
  const close = layers.add(leave);
  document.addEventListener('keydown', hearKey, true); // once, however often this is said
  watchWayBack();
  return () => {
    close();
    watchWayBack();
  };
}

export function useBackPress(active: boolean, onBack: () => void) {
  useSteadyLayout(active);
  const handle = useEffectEvent(onBack);
  const layers = useContext(WindowLayersContext) ?? page;
  useEffect(() => {
    if (active) return open(layers, () => handle());
  }, [active, layers]);
}

/** For a modal window while it is open. The focus cannot go below it. */
export function useWindow(layers: WindowLayers, window: LayerRef) {
  useEffect(() => {
    windows.push(layers);
    const element = window.current as unknown as HTMLElement | null;
    const hold = ({ target }: FocusEvent) => {
      if (windows.at(-1) === layers && !element?.contains(target as Node)) element?.focus();
    };
    document.addEventListener('focusin', hold);
    return () => {
      document.removeEventListener('focusin', hold);
      windows.splice(windows.indexOf(layers), 1);
      watchWayBack();
    };
  }, [layers, window]);
}

export function useBackHaptics() {}

/** On a screen that was left nobody hears it. */
export function useEscapeKey(active: boolean, onEscape: () => void) {
  const isLeft = useIsLeft();
  useBackPress(active && !isLeft, onEscape);
}

/** Where a layer that is just closing gives the focus back to. What opens from it, as a question does, will do the same. */
let givenBack: Element | null = null;

export function useLayerFocus(layer: LayerRef, openerId?: string) {
  useEffect(() => {
    const before = givenBack ?? document.activeElement;
    const element = layer.current as unknown as HTMLElement | null;
    if (!element?.contains(before)) element?.focus({ preventScroll: true }); // or a field of its own has it
    const findOpener = () => {
      const isThere = before?.isConnected && before !== document.body && !element?.contains(before);
      return isThere ? before : openerId ? document.getElementById(openerId) : null;
    };
    /** Whoever took it meanwhile keeps it. */
    const isFree = () => {
      const active = document.activeElement;
      return active === document.body || element?.contains(active);
    };
    return () => {
      if (isFree()) givenBack ??= findOpener();
      // Later, because what has the focus may still be leaving the page.
      setTimeout(() => {
        givenBack = null;
        const opener = isFree() && findOpener();
        if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
      });
    };
  }, [layer, openerId]);
}

const STEPS: Record<string, 1 | -1> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };
const FIELDS = 'input, textarea, [contenteditable="true"]';
const FOCUSABLE = `a[href], button, iframe, [tabindex], ${FIELDS}`;

const canHaveFocus = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled') &&
  !element.closest('[inert]') &&
  (!element.checkVisibility || element.checkVisibility()); // some browsers do without

/** What Tab reaches, in its order. */
export const focusStops = (within: Element) =>
  [...within.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(canHaveFocus);

/** From a stop, or from an element that is none, as the layer itself is at first. May be one beyond either end. */
function nextStop(stops: HTMLElement[], from: Element, step: 1 | -1): number {
  const isAhead = (stop: Element) =>
    Boolean(from.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING);
  const ahead = stops.findIndex(isAhead);
  const before = (ahead < 0 ? stops.length : ahead) - 1;
  if (step > 0) return before + 1;
  return stops[before] === from ? before - 1 : before;
}

export function useLayerKeys(layer: LayerRef, byArrows: boolean) {
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    const move = (event: KeyboardEvent) => {
      const isTab = event.key === 'Tab';
      const step = isTab ? (event.shiftKey ? -1 : 1) : STEPS[event.key];
      if (!element || !step || event.defaultPrevented) return;
      if (!isTab && (!byArrows || (event.target as Element).matches(FIELDS))) return;
      const stops = focusStops(element);
      const next = nextStop(stops, document.activeElement!, step);
      if (isTab && stops[next]) return; // the browser knows the way
      event.preventDefault();
      stops.at(next % stops.length)?.focus();
    };
    element?.addEventListener('keydown', move);
    return () => element?.removeEventListener('keydown', move);
  }, [layer, byArrows]);
}
