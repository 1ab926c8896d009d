import type { ViewProps } from 'react-native';

/** Only browsers copy single pictures. */
export function pictureAt(_place: { pageX: number; pageY: number }): string | null {
  return null;
}

/** Marks the view that shows a picture. */
export function pictureMark(_attachmentId: string): ViewProps {
  return {};
}
