import { useState } from 'react';
import { PixelRatio, Text, type TextProps, type TextStyle } from 'react-native';
import { isMouseDevice } from '@/ui/pointer';

/** Hair spaces. With a large font scale, some phones measure lines too short and cut off their end. */
const TRAILING_SPACE = '\u200A\u200A\u200A';

/** A block of a message's text. Some phones give it less height than its lines need. */
export function FitText({ children, style }: Pick<TextProps, 'children'> & { style: TextStyle }) {
  const [linesHeight, setLinesHeight] = useState(0);
  return (
    <Text
      // On touch screens, a press on a message has other uses than selecting text.
      selectable={isMouseDevice()}
      textBreakStrategy="simple"
      style={linesHeight > 0 ? [style, { minHeight: linesHeight }] : style}
      onTextLayout={({ nativeEvent: { lines } }) =>
        setLinesHeight(Math.ceil(lines.reduce((sum, line) => sum + line.height, 0)))
      }
    >
      {children}
      {PixelRatio.getFontScale() > 1 ? TRAILING_SPACE : null}
    </Text>
  );
}
