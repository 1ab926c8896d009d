import { type ComponentRef, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import type { TruncatedText } from './truncated-text';

export type { TruncatedText } from './truncated-text';

/** Returns the text in the first lines of an element, or null if it has no more lines. */
function textOfFirstLines(element: HTMLElement, lines: number): string | null {
  const node = element.firstChild;
  const text = node?.textContent ?? '';
  const lineHeight = Number.parseFloat(getComputedStyle(element).lineHeight);
  if (!node || element.scrollHeight < lineHeight * (lines + 0.5)) return null;
  const range = document.createRange();
  const top = element.getBoundingClientRect().top;
  const standsBelow = (end: number) => {
    range.setStart(node, end - 1);
    range.setEnd(node, end);
    return range.getBoundingClientRect().top - top > lineHeight * (lines - 0.5);
  };
  let [shown, below] = [0, text.length];
  while (below - shown > 1) {
    const middle = Math.ceil((shown + below) / 2);
    if (standsBelow(middle)) below = middle;
    else shown = middle;
  }
  return text.slice(0, shown).trimEnd();
}

export function useTruncatedText(text: string, lines: number): TruncatedText {
  const copy = useRef<ComponentRef<typeof Text>>(null);
  const [truncated, setFolded] = useState<string | null>(null);
  useLayoutEffect(() => {
    const element = copy.current as unknown as HTMLElement | null;
    if (!element) return;
    const look = () => setFolded(textOfFirstLines(element, lines));
    look();
    const observer = new ResizeObserver(look);
    observer.observe(element);
    return () => observer.disconnect();
  }, [lines]);
  return {
    truncated,
    measure: (style) => (
      <Text ref={copy} style={[style, styles.unseen]} aria-hidden>
        {text}
      </Text>
    ),
  };
}

const styles = StyleSheet.create({
  unseen: { position: 'absolute', left: 0, right: 0, opacity: 0, pointerEvents: 'none' },
});
