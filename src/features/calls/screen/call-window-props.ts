import type { ReactNode } from 'react';

export interface CallWindowProps {
  /** Escape. */
  onMinimize(): void;
  children: ReactNode;
}
