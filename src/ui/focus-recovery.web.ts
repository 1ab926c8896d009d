import { type RefObject, useEffect, useEffectEvent } from 'react';
import { listTabStops } from './back-press.web';
import { LAYER_SELECTOR } from './layer-mark';
import { isMouseDevice } from './pointer.web';

/** Whatever closes or opens something moves the focus itself, and takes precedence. */
const RECOVERY_DELAY_MS = 100;
/** How many elements are remembered to which the focus may return. */
const MAX_HISTORY = 8;

let lastKey: string | null = null;
export const isTabbing = () => lastKey === 'Tab';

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

/** Where an element was removed: the nearest parent still in the page, and the element before the gap. */
interface Gap {
  parent: Element;
  after: Node | null;
}

function findGap(lost: Node, records: MutationRecord[]): Gap | null {
  const record = records.findLast(({ removedNodes }) =>
    [...removedNodes].some((node) => node.contains(lost)),
  );
  if (!record) return null;
  const { target, previousSibling } = record;
  if (!target.isConnected) return findGap(target, records);
  return { parent: target as Element, after: previousSibling?.isConnected ? previousSibling : null };
}

function findStopAfter({ parent, after }: Gap): HTMLElement | undefined {
  const isAfterGap = (stop: Node) =>
    !after?.contains(stop) &&
    (!after || after.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING);
  return listTabStops(parent).find(isAfterGap);
}

const focus = (element: HTMLElement | null | undefined) => element?.focus({ preventScroll: true });

/** Whether the user is still typing: a space would press a button. Enter ends a form, but not a message. */
const isStillTyping = (lost: HTMLElement) =>
  lost.matches('[contenteditable]') || (lastKey?.length === 1 && lost.matches('input, textarea'));

function recoverFocus(lost: HTMLElement, gap: Gap, history: HTMLElement[], isKeyboardFocus: boolean) {
  if (document.activeElement !== document.body) return;
  const window = [...document.querySelectorAll<HTMLElement>(LAYER_SELECTOR)].at(-1);
  if (window && !window.contains(gap.parent)) return focus(window);
  const scope = window ?? document.body;
  for (
    let element: Element | null = gap.parent;
    element && scope.contains(element);
    element = element.parentElement
  ) {
    if (fallbackHandlers.get(element)?.(lost)) return;
  }
  if (!isKeyboardFocus || isStillTyping(lost)) return focus(window);
  const stops = listTabStops(scope);
  focus(findStopAfter(gap) ?? history.findLast((element) => stops.includes(element)) ?? window);
}

export function useFocusRecovery() {
  useEffect(() => {
    const trackInput = (event: KeyboardEvent | PointerEvent) => {
      lastKey = 'key' in event ? event.key : null;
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
        -MAX_HISTORY,
      );
    };
    // Some browsers also fire this for an element that is being removed, or disabled while it works.
    const handleFocusOut = ({ target, relatedTarget }: FocusEvent) =>
      queueMicrotask(() => {
        if (focused !== target || !focused?.isConnected || focused.matches(':disabled')) return;
        const previous = focused;
        focused = null;
        if (relatedTarget || document.activeElement !== document.body) return;
        // A user who has closed a search is not brought back to it when a call ends. An element that another
        // page covers has not been left.
        if (listTabStops(previous.parentElement!).includes(previous)) history = [];
      });
    const observer = new MutationObserver((records) => {
      const lost = focused;
      if (!lost) return;
      if (lost.isConnected) {
        const isBack = records.some(({ type, target }) => type === 'attributes' && target === lost);
        if (isBack && isKeyboardFocus && document.activeElement === document.body) focus(lost);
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
