import { useEffect, useEffectEvent } from 'react';
import { useIsCovered } from '@/ui/cover';
import { LAYER_SELECTOR } from '@/ui/layer-mark';

/** Handles Escape, the keyboard's back button. Ignores it if a dialog has already handled it. */
export function useChatEscape(onEscape: () => void) {
  const handleKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
    if (document.querySelector(LAYER_SELECTOR)) return;
    event.preventDefault(); // otherwise, it would also close whatever becomes topmost
    onEscape();
  });
  const isCovered = useIsCovered();
  useEffect(() => {
    if (isCovered) return;
    window.addEventListener('keydown', handleKeyDown);
    return () => window.removeEventListener('keydown', handleKeyDown);
  }, [isCovered]);
}
