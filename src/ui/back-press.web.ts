import { type ComponentRef, type RefObject, useContext, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';
import { useHasLeftScreen } from './cover';
import { useFreezeLayout } from './freeze-layout';
import { createLayers, type WindowLayers, WindowLayersContext } from './window-layers';

type LayerRef = RefObject<ComponentRef<typeof View> | null>;

const page = createLayers();
/** The page and the modals above it, topmost last. Only the last one's topmost layer handles going back. */
const windows: WindowLayers[] = [page];

const getTopLeaveHandler = () => windows.at(-1)!.getTopHandler();

function handleKey(event: KeyboardEvent) {
  const leave = getTopLeaveHandler();
  if (event.key !== 'Escape' || event.isComposing || !leave) return;
  event.preventDefault(); // otherwise the close watcher would receive it, too
  event.stopPropagation();
  leave();
}

/** Where mobile browsers support it, going back triggers this instead of opening the previous page. */
let watcher: CloseWatcher | null = null;

/** Uses one watcher for all layers: several created without user input in between would close together. */
function updateCloseWatcher() {
  if (!('CloseWatcher' in window)) return;
  const needsWatcher = Boolean(getTopLeaveHandler());
  const hasWatcher = Boolean(watcher);
  if (needsWatcher === hasWatcher) return;
  watcher?.destroy();
  watcher = needsWatcher ? new CloseWatcher() : null;
  watcher?.addEventListener('close', () => {
    watcher = null;
    getTopLeaveHandler()?.();
    updateCloseWatcher(); // a watcher receives only one event, and the layer may only have gone back a step
  });
}

/** Lets `leave` handle going back while it is topmost. Returns a function that removes it. */
function addLeaveHandler(layers: WindowLayers, leave: () => void) {
  const remove = layers.add(leave);
  document.addEventListener('keydown', handleKey, true); // adding it again has no effect
  updateCloseWatcher();
  return () => {
    remove();
    updateCloseWatcher();
  };
}

export function useBackPress(active: boolean, onBack: () => void, keepsLayout = true) {
  useFreezeLayout(active && keepsLayout);
  const handle = useEffectEvent(onBack);
  const layers = useContext(WindowLayersContext) ?? page;
  useEffect(() => {
    if (active) return addLeaveHandler(layers, () => handle());
  }, [active, layers]);
}

/** For a modal window while it is open. Keeps the focus from moving below it. */
export function useRegisterModalWindow(layers: WindowLayers, window: LayerRef) {
  useEffect(() => {
    windows.push(layers);
    const element = window.current as unknown as HTMLElement | null;
    const keepFocusInside = ({ target }: FocusEvent) => {
      if (windows.at(-1) === layers && !element?.contains(target as Node)) element?.focus();
    };
    document.addEventListener('focusin', keepFocusInside);
    return () => {
      document.removeEventListener('focusin', keepFocusInside);
      windows.splice(windows.indexOf(layers), 1);
      updateCloseWatcher();
    };
  }, [layers, window]);
}

/** Has no effect on a screen that the user has left. */
export function useEscapeKey(active: boolean, onEscape: () => void, keepsLayout?: boolean) {
  const hasLeftScreen = useHasLeftScreen();
  useBackPress(active && !hasLeftScreen, onEscape, keepsLayout);
}

/**
 * The element to which a closing layer returns the focus. A layer that opens from it, such as a dialog,
 * returns the focus there as well.
 */
let returnTarget: Element | null = null;

/** Shows a returned focus only if a key has moved it since the last click. Browsers do so after any key. */
export const focusOptions: FocusOptions = { preventScroll: true };

export function useLayerFocus(layer: LayerRef, openerId?: string) {
  useEffect(() => {
    const previousFocus = returnTarget ?? document.activeElement;
    const element = layer.current as unknown as HTMLElement | null;
    // Otherwise one of its fields already has it.
    if (!element?.contains(previousFocus)) element?.focus({ preventScroll: true });
    const findOpener = () => {
      const canReturn =
        previousFocus?.isConnected && previousFocus !== document.body && !element?.contains(previousFocus);
      if (canReturn) return previousFocus;
      return openerId ? document.getElementById(openerId) : null;
    };
    /** Whatever took the focus in the meantime keeps it. */
    const canMoveFocus = () => {
      const active = document.activeElement;
      return active === document.body || element?.contains(active);
    };
    return () => {
      if (canMoveFocus()) returnTarget ??= findOpener();
      // Deferred, because the focused element may still be leaving the page.
      setTimeout(() => {
        returnTarget = null;
        const opener = canMoveFocus() && findOpener();
        if (opener instanceof HTMLElement) opener.focus(focusOptions);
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
  (!element.checkVisibility || element.checkVisibility()); // not supported by every browser

/** Returns the elements that Tab reaches, in order. */
export const listTabStops = (within: Element) =>
  [...within.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(canHaveFocus);

/**
 * Returns the index of the tab stop after `from`, or before it if `step` is -1. `from` need not be a stop: at
 * first, it is the layer itself. The index may be one position beyond either end.
 */
function findNextStopIndex(stops: HTMLElement[], from: Element, step: 1 | -1): number {
  const isFollowing = (stop: Element) =>
    Boolean(from.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING);
  const followingIndex = stops.findIndex(isFollowing);
  const previousIndex = (followingIndex < 0 ? stops.length : followingIndex) - 1;
  if (step > 0) return previousIndex + 1;
  return stops[previousIndex] === from ? previousIndex - 1 : previousIndex;
}

export function useFocusTrap(layer: LayerRef, withArrows: boolean) {
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    const moveFocus = (event: KeyboardEvent) => {
      const isTab = event.key === 'Tab';
      const step = isTab ? (event.shiftKey ? -1 : 1) : STEPS[event.key];
      if (!element || !step || event.defaultPrevented) return;
      const canUseArrows = withArrows && !(event.target as Element).matches(FIELDS);
      if (!isTab && !canUseArrows) return;
      const stops = listTabStops(element);
      const nextIndex = findNextStopIndex(stops, document.activeElement!, step);
      if (isTab && stops[nextIndex]) return; // the browser handles it
      event.preventDefault();
      focusOptions.focusVisible = true;
      stops.at(nextIndex % stops.length)?.focus(); // wraps around at both ends
    };
    element?.addEventListener('keydown', moveFocus);
    return () => element?.removeEventListener('keydown', moveFocus);
  }, [layer, withArrows]);
}
