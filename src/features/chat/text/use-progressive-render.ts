import { useEffect, useState } from 'react';
import type { MarkupDoc } from '@/model/markup';
import { MAX_STYLED_FRAMES, splitLongText } from './long-text';

/** Returns how many frames of work may be rendered by now, so that the page stays responsive. */
export function useProgressiveRender(count: number): number {
  const [frames, setFrames] = useState(1);
  useEffect(() => {
    if (frames >= count) return;
    const frame = requestAnimationFrame(() => setFrames(frames + 1));
    return () => cancelAnimationFrame(frame);
  }, [frames, count]);
  return frames;
}

/** Returns the pieces of a long text to be rendered by now. */
export function useTextPieces(fullDoc: MarkupDoc, views?: number[]) {
  const pieces = splitLongText(fullDoc, views);
  const rendered = pieces.slice(0, useProgressiveRender(pieces.length));
  return rendered.map(({ doc }, index) => ({ doc, isPlain: index >= MAX_STYLED_FRAMES }));
}
