import { useSyncExternalStore } from 'react';

const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable]') ?? false;

function onFocusChange(listener: () => void) {
  // While the focus is moving, no element has it.
  const later = () => setTimeout(listener);
  document.addEventListener('focusin', later);
  document.addEventListener('focusout', later);
  return () => {
    document.removeEventListener('focusin', later);
    document.removeEventListener('focusout', later);
  };
}

/** Browsers do not report this: the keyboard opens and closes with the focus of a field. */
export const useIsKeyboardVisible = (): boolean => useSyncExternalStore(onFocusChange, isTyping);
