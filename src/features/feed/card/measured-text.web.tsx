import { type ComponentRef, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';
import { TextPiece } from '@/features/chat/text/message-text';
import { LINE_HEIGHT, type TextLine } from './lay-out-side-images';
import type { MeasuredTextProps } from './measured-text';

/** Browsers do not report lines, only the position of each character. */
function measureLines(element: HTMLElement): TextLine[] {
  const nodes: { node: Node; start: number }[] = [];
  let length = 0;
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    nodes.push({ node: walker.currentNode, start: length });
    length += walker.currentNode.textContent?.length ?? 0;
  }
  const { top, height } = element.getBoundingClientRect();
  const range = document.createRange();
  const isCharAbove = (offset: number, bottom: number) => {
    const { node, start } = nodes.findLast((candidate) => candidate.start <= offset)!;
    range.setStart(node, offset - start);
    range.setEnd(node, offset - start + 1);
    const charRect = range.getBoundingClientRect();
    return (charRect.top + charRect.bottom) / 2 - top < bottom;
  };
  let start = 0;
  return Array.from({ length: Math.round(height / LINE_HEIGHT) }, (_, line) => {
    let [low, high] = [start, length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (isCharAbove(middle, (line + 1) * LINE_HEIGHT)) low = middle + 1;
      else high = middle;
    }
    const lineLength = low - start;
    start = low;
    return { length: lineLength, height: LINE_HEIGHT };
  });
}

export function MeasuredText({ onLines, ...text }: MeasuredTextProps) {
  const container = useRef<ComponentRef<typeof View>>(null);
  const reportLines = useEffectEvent(() =>
    onLines(measureLines(container.current as unknown as HTMLElement)),
  );
  useLayoutEffect(() => reportLines(), []);
  return (
    <View ref={container}>
      <TextPiece {...text} />
    </View>
  );
}
