import type { TextProps } from 'react-native';
import type { PointerPosition } from './pointer';

/** Returns the props that handle a long press on part of a text; spread them onto a `Text`. */
export function textLongPress(
  handler: ((position: PointerPosition) => void) | undefined,
): Partial<TextProps> {
  return handler ? { onLongPress: ({ nativeEvent }) => handler(nativeEvent) } : {};
}
