import { type ComponentRef, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';
import { TextPiece } from '@/features/chat/text/message-text';
import { LINE_HEIGHT, type TextLine } from './lay-out-side-images';
import type { MeasuredTextProps } from './measured-text';

/** Browsers do not report lines, only the position of each character. */
function linesOf(element: HTMLElement): TextLine[] {
  const nodes: { node: Node; start: number }[] = [];
  let length = 0;
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    nodes.push({ node: walker.currentNode, start: length });
    length += walker.currentNode.textContent?.length ?? 0;
  }
  const { top, height } = element.getBoundingClientRect();
  const range = document.createRange();
  const standsAbove = (place: number, bottom: number) => {
    const { node, start } = nodes.findLast((candidate) => candidate.start <= place)!;
    range.setStart(node, place - start);
    range.setEnd(node, place - start + 1);
    const letter = range.getBoundingClientRect();
    return (letter.top + letter.bottom) / 2 - top < bottom;
  };
  let start = 0;
  return Array.from({ length: Math.round(height / LINE_HEIGHT) }, (_, line) => {
    let [above, below] = [start, length];
    while (above < below) {
      const middle = (above + below) >> 1;
      if (standsAbove(middle, (line + 1) * LINE_HEIGHT)) above = middle + 1;
      else below = middle;
    }
    const lineLength = above - start;
    start = above;
    return { length: lineLength, height: LINE_HEIGHT };
  });
}

export function MeasuredText({ onLines, ...text }: MeasuredTextProps) {
  const box = useRef<ComponentRef<typeof View>>(null);
  const tell = useEffectEvent(() => onLines(linesOf(box.current as unknown as HTMLElement)));
  useLayoutEffect(() => tell(), []);
  return (
    <View ref={box}>
      <TextPiece {...text} />
    </View>
  );
}
