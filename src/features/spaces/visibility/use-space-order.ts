import { useEffect, useEffectEvent, useState } from 'react';
import { AccountChangedError } from '@/core/current-account';
import { appAlert } from '@/store/alert-store';
import { useSpacesStore } from '@/store/spaces-store';

/** Returns the stored order, or the current one while the user drags a space. */
export function useSpaceOrder(storedIds: string[]) {
  const [draggedIds, setDraggedIds] = useState<string[] | null>(null);
  const [finishedDragCount, setFinishedDragCount] = useState(0);

  // The last move of a drag has to be rendered before the order can be sent.
  const save = useEffectEvent(() => {
    setDraggedIds(null);
    if (!draggedIds || draggedIds.join() === storedIds.join()) return;
    const showError = (error: unknown) => {
      if (error instanceof AccountChangedError) return;
      appAlert('Ошибка', 'Не удалось изменить порядок');
    };
    useSpacesStore.getState().reorder(draggedIds).catch(showError);
  });
  useEffect(() => {
    if (finishedDragCount > 0) save();
  }, [finishedDragCount]);

  return {
    ids: draggedIds ?? storedIds,
    move: (from: number, to: number) =>
      setDraggedIds((current) => {
        const ids = current ?? storedIds;
        return ids.toSpliced(from, 1).toSpliced(to, 0, ids[from]!);
      }),
    endDrag: () => setFinishedDragCount((count) => count + 1),
  };
}
