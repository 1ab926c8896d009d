import type { ViewProps } from 'react-native';

/** Single images can be copied only in browsers. */
export function findImageAt(_position: { pageX: number; pageY: number }): string | null {
  return null;
}

/** Marks the view that shows an image. */
export function getImageMarkerProps(_attachmentId: string): ViewProps {
  return {};
}
