import type { ReactNode } from 'react';

/** Browsers shrink the page for a keyboard. */
export const KeyboardRoot = ({ children }: { children: ReactNode }) => children;

const AT_REST = { height: { get: () => 0 } };
export const useKeyboardAnimation = () => AT_REST;
