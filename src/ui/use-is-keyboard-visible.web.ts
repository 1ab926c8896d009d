import { useSyncExternalStore } from 'react';

const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable]') ?? false;

function onFocusChange(listener: () => void) {
  // While the focus is moving, no element has it.
  const notifyLater = () => setTimeout(listener);
  document.addEventListener('focusin', notifyLater);
  document.addEventListener('focusout', notifyLater);
  return () => {
    document.removeEventListener('focusin', notifyLater);
    document.removeEventListener('focusout', notifyLater);
  };
}

/** Browsers do not report this: the keyboard opens and closes with the focus of a field. */
export const useIsKeyboardVisible = (): boolean => useSyncExternalStore(onFocusChange, isTyping);
