import { appAlert } from '@/store/alert-store';
import { type RequestRunner, useRequest } from '@/ui/use-request';

interface ExitAction<Target> {
  showConfirmation(target: Target, execute: () => unknown): void;
  execute(target: Target): Promise<unknown>;
}

interface LeaveOrDeleteOptions<Target> {
  /** Only for the current user. */
  leave: ExitAction<Target>;
  /** For all members. */
  delete: ExitAction<Target>;
  getFailureText(reason: unknown, target: Target, action: 'leave' | 'delete'): string;
  /** Null clears the previous message. */
  showError?(message: string | null): void;
  /** Navigates away, or shows what remains. */
  onLeftOrDeleted?(): unknown;
}

const alertFailure = (text: string | null) => {
  if (text) appAlert('Ошибка', text);
};

/** Leaves or deletes groups, channels or spaces, each after a confirmation. */
export function useLeaveOrDelete<Target extends { id: string }>(options: LeaveOrDeleteOptions<Target>) {
  const { getFailureText, showError = alertFailure, onLeftOrDeleted } = options;
  const leaving = useRequest();
  const deleting = useRequest();
  const createHandler =
    (action: 'leave' | 'delete', { showConfirmation, execute }: ExitAction<Target>, { run }: RequestRunner) =>
    (target: Target) => {
      const runAction = async () => {
        showError(null);
        await execute(target);
        await onLeftOrDeleted?.();
      };
      const showFailure = (reason: unknown) => {
        showError(getFailureText(reason, target, action));
        return null; // already displayed
      };
      showConfirmation(target, () => run(runAction, showFailure, target.id));
    };
  return {
    leavingId: leaving.busyWith,
    deletingId: deleting.busyWith,
    confirmLeave: createHandler('leave', options.leave, leaving),
    confirmDelete: createHandler('delete', options.delete, deleting),
  };
}
