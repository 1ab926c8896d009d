import type { ReactNode } from 'react';

export interface ModalWindowProps {
  /** Read aloud when it opens. */
  label?: string;
  visible?: boolean;
  animationType?: 'none' | 'fade' | 'slide';
  /** Hides what is below it. */
  opaque?: boolean;
  /** The way back, unless a layer inside has taken it. */
  onRequestClose(): void;
  /** It has come in. */
  onShow?(): void;
  children: ReactNode;
}
