import { appAlert } from '@/store/alert-store';
import { type OneRequest, useRequest } from '@/ui/use-request';

interface Exit<Place> {
  ask(place: Place, go: () => unknown): void;
  go(place: Place): Promise<unknown>;
}

interface Exits<Place> {
  /** For oneself. */
  leave: Exit<Place>;
  /** For everybody. */
  remove: Exit<Place>;
  failure(reason: unknown, place: Place, way: 'leave' | 'delete'): string;
  /** Null takes back what was told before. */
  tell?(failure: string | null): void;
  /** Leads away, or shows what is left. */
  onOut?(): unknown;
}

const alertFailure = (text: string | null) => {
  if (text) appAlert('Ошибка', text);
};

/** The ways out of groups, channels or spaces, each after its question. */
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
