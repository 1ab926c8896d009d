import type { ReactNode } from 'react';

/** A phone lets nothing of the app's own window above another one. */
export const AboveWindows = ({ children }: { children: ReactNode }) => children;
