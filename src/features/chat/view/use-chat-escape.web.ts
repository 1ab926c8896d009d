import { useEffect, useEffectEvent } from 'react';
import { useIsCovered } from '@/ui/cover';
import { LAYERS } from '@/ui/layer-mark';

/** Where a phone has its back button, a keyboard has Escape. A dialog that took the key keeps it. */
export function useChatEscape(onEscape: () => void) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
    if (document.querySelector(LAYERS)) return;
    onEscape();
  });
  const isCovered = useIsCovered();
  useEffect(() => {
    if (isCovered) return;
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [isCovered]);
}
