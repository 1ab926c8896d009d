import { useEffect, useState } from 'react';
import { TEXT_BLOCK } from '@/model/letters';
import type { MarkupDoc } from '@/model/markup';
import { splitLongText } from '@/model/markup-render';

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

/** What of a long text is drawn by now, in pieces. Most are shorter than they may be: they end with a line. */
export function useTextPieces(doc: MarkupDoc): MarkupDoc[] {
  const pieces = splitLongText(doc, TEXT_BLOCK);
  const room = useTextRoom(pieces.length * TEXT_BLOCK);
  return pieces.slice(0, room / TEXT_BLOCK);
}
