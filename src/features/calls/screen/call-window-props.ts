import type { ReactNode } from 'react';

export interface CallWindowProps {
  /** Called for a phone's back button, or Escape. */
  onMinimize(): void;
  children: ReactNode;
}
