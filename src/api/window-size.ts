import { Dimensions } from 'react-native';

/** In layout units. */
export function getWindowSize(): { width: number; height: number } {
  const { width, height } = Dimensions.get('window');
  return { width, height };
}
