import { useEffect, useEffectEvent, useState } from 'react';
import { appAlert } from '@/store/alert-store';
import { useSpacesStore } from '@/store/spaces-store';

/** Returns the stored order, or the current one while the user drags a space. */
export function useSpaceOrder(storedIds: string[]) {
  const [dragged, setDragged] = useState<string[] | null>(null);
  const [dragCount, setDragCount] = useState(0);

  // The last move of a drag has to be rendered before the order can be sent.
  const save = useEffectEvent(() => {
    setDragged(null);
    if (!dragged || dragged.join() === storedIds.join()) return;
    const showError = () => appAlert('Ошибка', 'Не удалось изменить порядок');
    useSpacesStore.getState().reorder(dragged).catch(showError);
  });
  useEffect(() => {
    if (dragCount > 0) save();
  }, [dragCount]);

  return {
    ids: dragged ?? storedIds,
    move: (from: number, to: number) =>
      setDragged((current) => {
        const ids = current ?? storedIds;
        return ids.toSpliced(from, 1).toSpliced(to, 0, ids[from]!);
      }),
    endDrag: () => setDragCount((count) => count + 1),
  };
}
