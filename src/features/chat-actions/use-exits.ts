import { appAlert } from '@/store/alert-store';
import { type OneRequest, useRequest } from '@/ui/use-request';

interface Exit<Place> {
  ask(place: Place, go: () => unknown): void;
  go(place: Place): Promise<unknown>;
}

interface Exits<Place> {
  /** Only for the current user. */
  leave: Exit<Place>;
  /** For all members. */
  remove: Exit<Place>;
  failure(reason: unknown, place: Place, way: 'leave' | 'delete'): string;
  /** Null clears the previous message. */
  tell?(failure: string | null): void;
  /** Navigates away, or shows what remains. */
  onOut?(): unknown;
}

const alertFailure = (text: string | null) => {
  if (text) appAlert('Ошибка', text);
};

/** Leaves or deletes groups, channels or spaces, each after a confirmation. */
export function useExits<Place extends { id: string }>(exits: Exits<Place>) {
  const { failure, tell = alertFailure, onOut } = exits;
  const leaving = useRequest();
  const deleting = useRequest();
  const confirm =
    (way: 'leave' | 'delete', { ask, go }: Exit<Place>, { run }: OneRequest) =>
    (place: Place) => {
      const leadOut = async () => {
        tell(null);
        await go(place);
        await onOut?.();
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
