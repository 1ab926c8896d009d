import { ModalWindow } from '@/ui/modal-window';
import type { CallWindowProps } from './call-window-props';

/** An open menu, sheet or dialog is a modal window and would cover a call that comes, so the call gets one, too. */
export function CallWindow({ onMinimize, children }: CallWindowProps) {
  return (
    <ModalWindow label="Звонок" onRequestClose={onMinimize}>
      {children}
    </ModalWindow>
  );
}
