import { useState } from 'react';
import { PixelRatio, Text, type TextProps, type TextStyle } from 'react-native';
import { isMouseDevice } from '@/ui/pointer';

/** Hair spaces: with enlarged letters some phones measure a line too short and cut its end. */
const TAIL = '\u200A\u200A\u200A';

/** A block of a message's text. Some phones give it less height than its lines take. */
export function FitText({ children, style }: Pick<TextProps, 'children'> & { style: TextStyle }) {
  const [linesHeight, setLinesHeight] = useState(0);
  return (
    <Text
      // A finger has other things to do with a message than to select its words.
      selectable={isMouseDevice()}
      textBreakStrategy="simple"
      style={linesHeight > 0 ? [style, { minHeight: linesHeight }] : style}
      onTextLayout={({ nativeEvent: { lines } }) =>
        setLinesHeight(Math.ceil(lines.reduce((sum, line) => sum + line.height, 0)))
      }
    >
      {children}
      {PixelRatio.getFontScale() > 1 ? TAIL : null}
    </Text>
  );
}
