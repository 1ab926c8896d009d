import { useEffect, useEffectEvent, useState } from 'react';
import { appAlert } from '@/store/alert-store';
import { useSpacesStore } from '@/store/spaces-store';

/** Returns the stored order, or the current one while the user drags a space. */
export function useSpaceOrder(storedIds: string[]) {
  const [dragged, setDragged] = useState<string[] | null>(null);
  const [drops, setDrops] = useState(0);

  // The last move of a drag has to be rendered before the order can be sent.
  const save = useEffectEvent(() => {
    setDragged(null);
    if (!dragged || dragged.join() === storedIds.join()) return;
    const failed = () => appAlert('Ошибка', 'Не удалось изменить порядок');
    useSpacesStore.getState().reorder(dragged).catch(failed);
  });
  useEffect(() => {
    if (drops > 0) save();
  }, [drops]);

  return {
    ids: dragged ?? storedIds,
    move: (from: number, to: number) =>
      setDragged((now) => {
        const ids = now ?? storedIds;
        return ids.toSpliced(from, 1).toSpliced(to, 0, ids[from]!);
      }),
    endDrag: () => setDrops((count) => count + 1),
  };
}
