import type { TextProps } from 'react-native';
import type { PointerPlace } from './pointer';

/** The properties that answer a finger which presses long on a piece of a text; spread them onto a `Text`. */
export function textLongPress(handler: ((place: PointerPlace) => void) | undefined): Partial<TextProps> {
  return handler ? { onLongPress: ({ nativeEvent }) => handler(nativeEvent) } : {};
}
