import type { ViewProps } from 'react-native';

/** Returns the id of the attachment whose image is at a position in the window. */
export function findImageAt({ pageX, pageY }: { pageX: number; pageY: number }): string | null {
  const tile = document.elementFromPoint(pageX, pageY)?.closest<HTMLElement>('[data-picture]');
  return tile?.dataset.picture ?? null;
}

/** Marks the view that shows an image. */
export const getImageMarkerProps = (attachmentId: string) =>
  ({ dataSet: { picture: attachmentId } }) as ViewProps;
