import { appAlert } from '@/store/alert-store';
import { type RequestRunner, useRequest } from '@/ui/use-request';

interface Exit<Place> {
  ask(place: Place, go: () => unknown): void;
  go(place: Place): Promise<unknown>;
}

interface LeaveOrDeleteOptions<Place> {
  /** Only for the current user. */
  leave: Exit<Place>;
  /** For all members. */
  remove: Exit<Place>;
  failure(reason: unknown, place: Place, way: 'leave' | 'delete'): string;
  /** Null clears the previous message. */
  tell?(failure: string | null): void;
  /** Navigates away, or shows what remains. */
  onLeftOrDeleted?(): unknown;
}

const alertFailure = (text: string | null) => {
  if (text) appAlert('Ошибка', text);
};

/** Leaves or deletes groups, channels or spaces, each after a confirmation. */
export function useLeaveOrDelete<Place extends { id: string }>(exits: LeaveOrDeleteOptions<Place>) {
  const { failure, tell = alertFailure, onLeftOrDeleted } = exits;
  const leaving = useRequest();
  const deleting = useRequest();
  const confirm =
    (way: 'leave' | 'delete', { ask, go }: Exit<Place>, { run }: RequestRunner) =>
    (place: Place) => {
      const leadOut = async () => {
        tell(null);
        await go(place);
        await onLeftOrDeleted?.();
      };
      const tellWhy = (reason: unknown) => {
        tell(failure(reason, place, way));
        return null;
      };
      ask(place, () => run(leadOut, tellWhy, place.id));
    };
  return {
    leavingId: leaving.busyWith,
    deletingId: deleting.busyWith,
    confirmLeave: confirm('leave', exits.leave, leaving),
    confirmDelete: confirm('delete', exits.remove, deleting),
  };
}
