import type { ReactNode } from 'react';

export interface ModalWindowProps {
  /** Read aloud when it opens. Null: the heading inside is. */
  label: string | null;
  visible?: boolean;
  animationType?: 'none' | 'fade' | 'slide';
  /** A page of its own, which hides what is below it. Any other window closes with its screen. */
  opaque?: boolean;
  /** The way back, unless a layer inside has taken it. */
  onRequestClose(): void;
  /** It has come in. */
  onShow?(): void;
  children: ReactNode;
}
