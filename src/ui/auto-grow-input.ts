import { useRef, useState } from 'react';
import type { TextInputContentSizeChangeEvent, TextInputInstance, TextStyle } from 'react-native';
import { autoGrowHeight, INPUT_LINE_HEIGHT } from './auto-grow-height';

/** Lets a multi-line field grow with its text. Pass all three results to the field. */
export function useAutoGrowInput(_text: string, minLines = 3, maxLines = 10) {
  const ref = useRef<TextInputInstance>(null);
  const minHeight = minLines * INPUT_LINE_HEIGHT;
  const [height, setHeight] = useState(minHeight);
  const style: TextStyle = { height, minHeight, textAlignVertical: 'top' };
  const onContentSizeChange = (event: TextInputContentSizeChangeEvent) =>
    setHeight(autoGrowHeight(event.nativeEvent.contentSize.height, minLines, maxLines));
  return { ref, style, onContentSizeChange };
}
