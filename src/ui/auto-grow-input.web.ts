import { useLayoutEffect, useRef, useState } from 'react';
import type { TextInputInstance, TextStyle } from 'react-native';
import { autoGrowHeight, INPUT_LINE_HEIGHT } from './auto-grow-height';

/**
 * A browser never reports a text smaller than its field, so the field would not shrink again. The text is
 * therefore measured after each change, with the field collapsed.
 */
export function useAutoGrowInput(text: string, minLines = 3, maxLines = 10) {
  const ref = useRef<TextInputInstance>(null);
  const minHeight = minLines * INPUT_LINE_HEIGHT;
  const [height, setHeight] = useState(minHeight);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is measured through the element
  useLayoutEffect(() => {
    const field = ref.current as unknown as HTMLTextAreaElement | null;
    if (!field) return;
    const { height: previousHeight, minHeight: previousMinHeight } = field.style;
    field.style.height = '0px';
    field.style.minHeight = '0px';
    const { paddingTop, paddingBottom } = getComputedStyle(field);
    const contentHeight =
      field.scrollHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
    field.style.height = previousHeight;
    field.style.minHeight = previousMinHeight;
    setHeight(autoGrowHeight(contentHeight, minLines, maxLines));
  }, [text, minLines, maxLines]);

  const style: TextStyle = { height, minHeight };
  return { ref, style, onContentSizeChange: undefined };
}
