import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import type { HostInstance } from 'react-native';
import type { SuggestionKeyHandlers } from './use-suggestion-keys';

const FIELDS = 'textarea, [contenteditable]';

export function useSuggestionKeys(
  list: RefObject<HostInstance | null>,
  isOpen: boolean,
  keys: SuggestionKeyHandlers,
) {
  const isFromField = ({ target }: Event) => {
    const container = (list.current as unknown as HTMLElement | null)?.parentElement;
    return target instanceof Element && target.matches(FIELDS) && Boolean(container?.contains(target));
  };
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // Safari reports the key that ends a composition as 229, without `isComposing`.
    const isComposing = event.isComposing || event.keyCode === 229;
    const hasModifier = event.shiftKey || event.ctrlKey || event.altKey || event.metaKey;
    if (isComposing || hasModifier || !isFromField(event)) return;
    const isHandled = keys.onKeyDown(event.key);
    if (!isHandled) return;
    event.preventDefault();
    event.stopPropagation();
  });
  const onInput = useEffectEvent((event: Event) => {
    if (isFromField(event)) keys.onTextChange();
  });
  // A layout effect: the user may press an arrow key as soon as the list is visible.
  useLayoutEffect(() => {
    if (!isOpen) return;
    const controller = new AbortController();
    // Runs before the field itself, which would send the text or move its caret.
    const options = { capture: true, signal: controller.signal };
    document.addEventListener('keydown', (event) => onKeyDown(event), options);
    document.addEventListener('input', (event) => onInput(event), options);
    return () => controller.abort();
  }, [isOpen]);
}
