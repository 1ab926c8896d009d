import { useEffect, useState } from 'react';
import type { MarkupDoc } from '@/model/markup';
import { MAX_STYLED_FRAMES, splitLongText } from './long-text';

/** Returns how many of `count` parts to render: one more in each frame, so that the page stays responsive. */
export function useProgressiveRender(count: number): number {
  const [frames, setFrames] = useState(1);
  useEffect(() => {
    if (frames >= count) return;
    const frame = requestAnimationFrame(() => setFrames(frames + 1));
    return () => cancelAnimationFrame(frame);
  }, [frames, count]);
  return frames;
}

/** Splits a long text and returns the pieces to render, one more in each frame. */
export function useTextPieces(fullDoc: MarkupDoc, viewOffsets?: number[]) {
  const pieces = splitLongText(fullDoc, viewOffsets);
  const rendered = pieces.slice(0, useProgressiveRender(pieces.length));
  return rendered.map(({ doc }, index) => ({ doc, isPlain: index >= MAX_STYLED_FRAMES }));
}
