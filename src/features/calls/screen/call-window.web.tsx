import { ModalWindow } from '@/ui/modal-window';
import type { CallWindowProps } from './call-window-props';

/**
 * An open menu, sheet or dialog is a modal and would cover an incoming call, so the call gets a modal too.
 */
export function CallWindow({ onMinimize, children }: CallWindowProps) {
  return (
    <ModalWindow label="Звонок" onRequestClose={onMinimize}>
      {children}
    </ModalWindow>
  );
}
