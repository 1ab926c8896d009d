import { type RefObject, useEffect, useEffectEvent } from 'react';
import { focusOptions, listTabStops } from './back-press.web';
import { LAYER_SELECTOR } from './layer-mark';
import { isMouseDevice } from './pointer.web';

/** Code that opens or closes something usually moves the focus itself by then, and takes precedence. */
const RECOVERY_DELAY_MS = 100;
/** Number of recently focused elements to which the focus may return. */
const MAX_HISTORY_LENGTH = 8;

let lastKey: string | null = null;
export const isTabbing = () => lastKey === 'Tab';

/** By layer. A handler returns false to leave the focus to the surrounding layers. */
const fallbackHandlers = new WeakMap<Node, (lost: HTMLElement) => boolean>();

export function useFocusFallback(layer: RefObject<unknown>, onFocusLost: (lost: HTMLElement) => boolean) {
  const handle = useEffectEvent(onFocusLost);
  useEffect(() => {
    const element = layer.current as HTMLElement | null;
    if (!element) return;
    fallbackHandlers.set(element, (lost) => handle(lost));
    return () => void fallbackHandlers.delete(element);
  }, [layer]);
}

/** Where an element was removed. */
interface Gap {
  /** The nearest parent that is still in the page. */
  parent: Element;
  /** The node before the gap. Null if there is none, or if it was removed, too. */
  previous: Node | null;
}

function findGap(lost: Node, records: MutationRecord[]): Gap | null {
  const record = records.findLast(({ removedNodes }) =>
    [...removedNodes].some((node) => node.contains(lost)),
  );
  if (!record) return null;
  const { target, previousSibling } = record;
  if (!target.isConnected) return findGap(target, records);
  return { parent: target as Element, previous: previousSibling?.isConnected ? previousSibling : null };
}

function findStopAfter({ parent, previous }: Gap): HTMLElement | undefined {
  const stops = listTabStops(parent);
  if (!previous) return stops[0];
  return stops.find(
    (stop) =>
      !previous.contains(stop) && previous.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING,
  );
}

const focus = (element: HTMLElement | null | undefined) => element?.focus(focusOptions);

/**
 * Returns whether the user is still typing: the next space would press a focused button. Enter ends the
 * typing in a form, but not in a chat.
 */
const isStillTyping = (lost: HTMLElement) =>
  lost.matches('[contenteditable]') || (lastKey?.length === 1 && lost.matches('input, textarea'));

function recoverFocus(lost: HTMLElement, gap: Gap, history: HTMLElement[], isKeyboardFocus: boolean) {
  if (document.activeElement !== document.body) return;
  const topLayer = [...document.querySelectorAll<HTMLElement>(LAYER_SELECTOR)].at(-1);
  if (topLayer && !topLayer.contains(gap.parent)) return focus(topLayer);
  const scope = topLayer ?? document.body;
  for (
    let element: Element | null = gap.parent;
    element && scope.contains(element);
    element = element.parentElement
  ) {
    if (fallbackHandlers.get(element)?.(lost)) return;
  }
  if (!isKeyboardFocus || isStillTyping(lost)) return focus(topLayer);
  const stops = listTabStops(scope);
  focus(findStopAfter(gap) ?? history.findLast((element) => stops.includes(element)) ?? topLayer);
}

export function useFocusRecovery() {
  useEffect(() => {
    focusOptions.focusVisible = isMouseDevice(); // screen readers move the focus without Tab
    const trackInput = (event: KeyboardEvent | PointerEvent) => {
      lastKey = 'key' in event ? event.key : null;
      if (!lastKey || isTabbing()) focusOptions.focusVisible = isTabbing();
    };
    document.addEventListener('keydown', trackInput, true);
    document.addEventListener('pointerdown', trackInput, true);
    return () => {
      document.removeEventListener('keydown', trackInput, true);
      document.removeEventListener('pointerdown', trackInput, true);
    };
  }, []);
  useEffect(() => {
    if (!isMouseDevice()) return; // a focused field would open the keyboard of a phone
    let history: HTMLElement[] = [];
    let focused: HTMLElement | null = null;
    let isKeyboardFocus = false;
    const handleFocusIn = ({ target }: FocusEvent) => {
      focused = target as HTMLElement;
      isKeyboardFocus = focused.matches(':focus-visible');
      history = [...history.filter((element) => element !== focused && element.isConnected), focused].slice(
        -MAX_HISTORY_LENGTH,
      );
    };
    // Some browsers also fire this for an element that is being removed or disabled.
    const handleFocusOut = ({ target, relatedTarget }: FocusEvent) =>
      queueMicrotask(() => {
        if (focused !== target || !focused?.isConnected || focused.matches(':disabled')) return;
        const previous = focused;
        focused = null;
        if (relatedTarget || document.activeElement !== document.body) return;
        // An element covered by another page is no tab stop, and the focus may return to it later. Any other
        // was left on purpose: when a call ends, for example, the focus must not return to a search closed
        // before.
        const wasLeftOnPurpose = listTabStops(previous.parentElement!).includes(previous);
        if (wasLeftOnPurpose) history = [];
      });
    const observer = new MutationObserver((records) => {
      const lost = focused;
      if (!lost) return;
      if (lost.isConnected) {
        const hasDisabledChanged = records.some(
          ({ type, target }) => type === 'attributes' && target === lost,
        );
        // Has no effect until the element is enabled again.
        if (hasDisabledChanged && isKeyboardFocus && document.activeElement === document.body) focus(lost);
        return;
      }
      focused = null;
      const gap = findGap(lost, records);
      if (gap) setTimeout(() => recoverFocus(lost, gap, history, isKeyboardFocus), RECOVERY_DELAY_MS);
    });
    observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] });
    document.addEventListener('focusin', handleFocusIn);
    document.addEventListener('focusout', handleFocusOut);
    return () => {
      observer.disconnect();
      document.removeEventListener('focusin', handleFocusIn);
      document.removeEventListener('focusout', handleFocusOut);
    };
  }, []);
}
