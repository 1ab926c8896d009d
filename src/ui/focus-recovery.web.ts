import { type RefObject, useEffect, useEffectEvent } from 'react';
import { listTabStops } from './back-press.web';
import { LAYER_SELECTOR } from './layer-mark';
import { isMouseDevice } from './pointer.web';

/** Whatever closes or opens something moves the focus itself, and takes precedence. */
const GRACE_MS = 100;
/** How many elements are remembered to which the focus may return. */
const TRAIL = 8;

let lastKey: string | null = null;
export const isTabbing = () => lastKey === 'Tab';

const heirs = new WeakMap<Node, (lost: HTMLElement) => boolean>();

export function useFocusFallback(layer: RefObject<unknown>, take: (lost: HTMLElement) => boolean) {
  const handle = useEffectEvent(take);
  useEffect(() => {
    const element = layer.current as HTMLElement | null;
    if (!element) return;
    heirs.set(element, (lost) => handle(lost));
    return () => void heirs.delete(element);
  }, [layer]);
}

/** Where an element was removed: the nearest parent still in the page, and the element before the gap. */
interface Gap {
  parent: Element;
  after: Node | null;
}

function gapOf(lost: Node, records: MutationRecord[]): Gap | null {
  const record = records.findLast(({ removedNodes }) =>
    [...removedNodes].some((node) => node.contains(lost)),
  );
  if (!record) return null;
  const { target, previousSibling } = record;
  if (!target.isConnected) return gapOf(target, records);
  return { parent: target as Element, after: previousSibling?.isConnected ? previousSibling : null };
}

function stopAfter({ parent, after }: Gap): HTMLElement | undefined {
  const isBehind = (stop: Node) =>
    !after?.contains(stop) &&
    (!after || after.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING);
  return listTabStops(parent).find(isBehind);
}

const focus = (element: HTMLElement | null | undefined) => element?.focus({ preventScroll: true });

/** Whether the user is still typing: a space would press a button. Enter ends a form, but not a message. */
const isTypedIn = (lost: HTMLElement) =>
  lost.matches('[contenteditable]') || (lastKey?.length === 1 && lost.matches('input, textarea'));

function passOn(lost: HTMLElement, gap: Gap, trail: HTMLElement[], isByKeys: boolean) {
  if (document.activeElement !== document.body) return;
  const window = [...document.querySelectorAll<HTMLElement>(LAYER_SELECTOR)].at(-1);
  if (window && !window.contains(gap.parent)) return focus(window);
  const scope = window ?? document.body;
  for (let place: Element | null = gap.parent; place && scope.contains(place); place = place.parentElement) {
    if (heirs.get(place)?.(lost)) return;
  }
  if (!isByKeys || isTypedIn(lost)) return focus(window);
  const stops = listTabStops(scope);
  focus(stopAfter(gap) ?? trail.findLast((element) => stops.includes(element)) ?? window);
}

export function useFocusRecovery() {
  useEffect(() => {
    const hear = (event: KeyboardEvent | PointerEvent) => {
      lastKey = 'key' in event ? event.key : null;
    };
    document.addEventListener('keydown', hear, true);
    document.addEventListener('pointerdown', hear, true);
    return () => {
      document.removeEventListener('keydown', hear, true);
      document.removeEventListener('pointerdown', hear, true);
    };
  }, []);
  useEffect(() => {
    if (!isMouseDevice()) return; // a focused field would open the keyboard of a phone
    let trail: HTMLElement[] = [];
    let held: HTMLElement | null = null;
    let isByKeys = false;
    const take = ({ target }: FocusEvent) => {
      held = target as HTMLElement;
      isByKeys = held.matches(':focus-visible');
      trail = [...trail.filter((element) => element !== held && element.isConnected), held].slice(-TRAIL);
    };
    // Some browsers also fire this for an element that is being removed, or disabled while it works.
    const leave = ({ target, relatedTarget }: FocusEvent) =>
      queueMicrotask(() => {
        if (held !== target || !held?.isConnected || held.matches(':disabled')) return;
        const left = held;
        held = null;
        if (relatedTarget || document.activeElement !== document.body) return;
        // A user who has closed a search is not brought back to it when a call ends. An element that another
        // page covers has not been left.
        if (listTabStops(left.parentElement!).includes(left)) trail = [];
      });
    const observer = new MutationObserver((records) => {
      const lost = held;
      if (!lost) return;
      if (lost.isConnected) {
        const isBack = records.some(({ type, target }) => type === 'attributes' && target === lost);
        if (isBack && isByKeys && document.activeElement === document.body) focus(lost);
        return;
      }
      held = null;
      const gap = gapOf(lost, records);
      if (gap) setTimeout(() => passOn(lost, gap, trail, isByKeys), GRACE_MS);
    });
    observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] });
    document.addEventListener('focusin', take);
    document.addEventListener('focusout', leave);
    return () => {
      observer.disconnect();
      document.removeEventListener('focusin', take);
      document.removeEventListener('focusout', leave);
    };
  }, []);
}
