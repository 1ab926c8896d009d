import type { ReactNode } from 'react';

export interface CallWindowProps {
  /** A phone's back button, or Escape. */
  onMinimize(): void;
  children: ReactNode;
}
