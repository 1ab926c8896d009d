import { useEffect, useState } from 'react';
import { TEXT_BLOCK } from '@/model/letters';

/** How much of a text may be drawn by now. It grows with each frame: between them the page answers. */
export function useTextRoom(length: number): number {
  const [room, setRoom] = useState(TEXT_BLOCK);
  useEffect(() => {
    if (room >= length) return;
    const frame = requestAnimationFrame(() => setRoom(room + TEXT_BLOCK));
    return () => cancelAnimationFrame(frame);
  }, [room, length]);
  return room;
}
