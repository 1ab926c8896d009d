import type { ComponentProps } from 'react';
import { Text } from 'react-native';
import { TextPiece } from '@/features/chat/text/message-text';
import type { TextLine } from './lay-out-side-images';

export interface MeasuredTextProps extends ComponentProps<typeof TextPiece> {
  onLines(lines: TextLine[]): void;
}

/** Text that reports its lines. */
export function MeasuredText({ onLines, ...text }: MeasuredTextProps) {
  return (
    <Text
      style={text.style}
      textBreakStrategy="simple"
      onTextLayout={({ nativeEvent: { lines } }) =>
        onLines(lines.map((line) => ({ length: line.text.length, height: line.height })))
      }
    >
      <TextPiece {...text} />
    </Text>
  );
}
