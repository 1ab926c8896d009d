import { ModalWindow } from '@/ui/modal-window';
import type { CallWindowProps } from './call-window-props';

/** Menus, sheets and dialogs are windows of their own: a call that comes lies above them in one, too. */
export function CallWindow({ onMinimize, children }: CallWindowProps) {
  return (
    <ModalWindow label="Звонок" onRequestClose={onMinimize}>
      {children}
    </ModalWindow>
  );
}
