import { type ComponentRef, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';
import { TextPiece } from '@/features/chat/text/message-text';
import { LINE_HEIGHT, type TextLine } from './lay-out-side-images';
import type { MeasuredTextProps } from './measured-text';

/** Finds the line breaks by the positions of characters, because browsers do not report lines. */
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
  const isCharAbove = (offset: number, y: number) => {
    const { node, start } = nodes.findLast((candidate) => candidate.start <= offset)!;
    range.setStart(node, offset - start);
    range.setEnd(node, offset - start + 1);
    const charRect = range.getBoundingClientRect();
    return (charRect.top + charRect.bottom) / 2 - top < y;
  };
  const lines: TextLine[] = [];
  const lineCount = Math.round(height / LINE_HEIGHT);
  let lineStart = 0;
  while (lines.length < lineCount) {
    const lineBottom = (lines.length + 1) * LINE_HEIGHT;
    let [low, high] = [lineStart, length]; // binary search for the first character of the next line
    while (low < high) {
      const middle = (low + high) >> 1;
      if (isCharAbove(middle, lineBottom)) low = middle + 1;
      else high = middle;
    }
    lines.push({ length: low - lineStart, height: LINE_HEIGHT });
    lineStart = low;
  }
  return lines;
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
