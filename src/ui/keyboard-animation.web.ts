import type { ReactNode } from 'react';

/** Browsers shrink the page for a keyboard. */
export const KeyboardRoot = ({ children }: { children: ReactNode }) => children;

const CLOSED_KEYBOARD = { height: { get: () => 0 } };
export const useKeyboardAnimation = () => CLOSED_KEYBOARD;
