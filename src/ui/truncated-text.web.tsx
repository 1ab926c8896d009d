import { type ComponentRef, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import type { TruncatedText } from './truncated-text';

export type { TruncatedText } from './truncated-text';

/** Returns the text in the first lines of an element, or null if it has no more lines. */
function readFirstLines(element: HTMLElement, lines: number): string | null {
  const node = element.firstChild;
  const text = node?.textContent ?? '';
  const lineHeight = Number.parseFloat(getComputedStyle(element).lineHeight);
  if (!node || element.scrollHeight < lineHeight * (lines + 0.5)) return null;
  const range = document.createRange();
  const top = element.getBoundingClientRect().top;
  const isBelowLastLine = (end: number) => {
    range.setStart(node, end - 1);
    range.setEnd(node, end);
    return range.getBoundingClientRect().top - top > lineHeight * (lines - 0.5);
  };
  // A binary search: `fitting` characters fit into the lines, `tooLong` characters do not.
  let [fitting, tooLong] = [0, text.length];
  while (tooLong - fitting > 1) {
    const middle = Math.ceil((fitting + tooLong) / 2);
    if (isBelowLastLine(middle)) tooLong = middle;
    else fitting = middle;
  }
  return text.slice(0, fitting).trimEnd();
}

export function useTruncatedText(text: string, lines: number): TruncatedText {
  const copy = useRef<ComponentRef<typeof Text>>(null);
  const [truncated, setTruncated] = useState<string | null>(null);
  useLayoutEffect(() => {
    const element = copy.current as unknown as HTMLElement | null;
    if (!element) return;
    const update = () => setTruncated(readFirstLines(element, lines));
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element);
    return () => observer.disconnect();
  }, [lines]);
  return {
    truncated,
    renderHiddenCopy: (style) => (
      <Text ref={copy} style={[style, styles.invisible]} aria-hidden>
        {text}
      </Text>
    ),
  };
}

const styles = StyleSheet.create({
  invisible: { position: 'absolute', left: 0, right: 0, opacity: 0, pointerEvents: 'none' },
});
