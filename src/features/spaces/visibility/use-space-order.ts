import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { reorderSpaces } from '@/api/spaces-api';
import { appAlert } from '@/store/alert-store';
import { useSpacesStore } from '@/store/spaces-store';

/** The order in which the user drags the spaces; the stored one whenever that changes. */
export function useSpaceOrder(storedIds: string[]) {
  const stored = storedIds.join();
  const [order, setOrder] = useState({ stored, ids: storedIds });
  if (order.stored !== stored) setOrder({ stored, ids: storedIds });
  const [drags, setDrags] = useState(0);
  const moves = useRef(0);

  // The last move of a drag has to be drawn before it can be sent.
  const save = useEffectEvent(async () => {
    if (order.ids.join() === stored) return;
    const sentAt = moves.current;
    try {
      await reorderSpaces(order.ids);
      if (sentAt === moves.current) void useSpacesStore.getState().refresh();
    } catch {
      appAlert('Ошибка', 'Не удалось изменить порядок');
      setOrder({ stored, ids: storedIds });
    }
  });
  useEffect(() => {
    if (drags > 0) void save();
  }, [drags]);

  return {
    ids: order.ids,
    move(from: number, to: number) {
      moves.current += 1;
      setOrder(({ ids, ...rest }) => ({
        ...rest,
        ids: ids.toSpliced(from, 1).toSpliced(to, 0, ids[from]!),
      }));
    },
    endDrag: () => setDrags((count) => count + 1),
  };
}
