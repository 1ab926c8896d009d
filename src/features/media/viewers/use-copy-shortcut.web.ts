import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';

const EDITABLE_SELECTOR = 'input, textarea, [contenteditable]';

/** Copies the image with Ctrl+C or ⌘C, unless the user is editing or has selected text. */
export function useCopyShortcut(layer: RefObject<ComponentRef<typeof View> | null>, copy: () => void) {
  const handleKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!event.ctrlKey && !event.metaKey) return; // also skips the events of autofill, which have no `key`
    // The code identifies the key on keyboards without Latin letters.
    const isKeyC = event.key.toLowerCase() === 'c' || event.code === 'KeyC';
    if (!isKeyC) return;
    const isEditing = (event.target as Element).matches(EDITABLE_SELECTOR);
    const hasSelectedText = Boolean(window.getSelection()?.toString());
    if (isEditing || hasSelectedText) return;
    event.preventDefault();
    copy();
  });
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    const listener = (event: KeyboardEvent) => handleKeyDown(event);
    element?.addEventListener('keydown', listener);
    return () => element?.removeEventListener('keydown', listener);
  }, [layer]);
}
