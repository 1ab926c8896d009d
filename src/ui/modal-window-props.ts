import type { ReactNode } from 'react';

export interface ModalWindowProps {
  /** Read by screen readers when it opens. Null if the heading inside is read instead. */
  label: string | null;
  visible?: boolean;
  animationType?: 'none' | 'fade' | 'slide';
  /** A whole page, which hides what is below it. Any other window closes with its screen. */
  opaque?: boolean;
  /** Called when the user goes back, unless a layer inside handles it. */
  onRequestClose(): void;
  /** Called once it has opened. */
  onShow?(): void;
  children: ReactNode;
}
