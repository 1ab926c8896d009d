import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle } from 'react-native';

export interface TruncatedText {
  /** The first lines of a longer text. Null for a short one, and until it has been measured. */
  truncated: string | null;
  /**
   * Renders an invisible copy of the text, which is measured. It needs the position and style of the text.
   */
  renderHiddenCopy(style: StyleProp<TextStyle>): ReactNode;
}

export function useTruncatedText(text: string, lines: number): TruncatedText {
  const [truncated, setTruncated] = useState<string | null>(null);
  return {
    truncated,
    renderHiddenCopy: (style) => (
      <Text
        style={[style, styles.invisible]}
        aria-hidden
        importantForAccessibility="no"
        onTextLayout={({ nativeEvent }) => {
          const firstLines = nativeEvent.lines.slice(0, lines).map((line) => line.text);
          setTruncated(nativeEvent.lines.length > lines ? firstLines.join('').trimEnd() : null);
        }}
      >
        {text}
      </Text>
    ),
  };
}

const styles = StyleSheet.create({
  invisible: { position: 'absolute', left: 0, right: 0, opacity: 0, pointerEvents: 'none' },
});
