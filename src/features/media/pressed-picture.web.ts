import type { ViewProps } from 'react-native';

/** The attachment that is shown at such a place of the window. */
export function pictureAt({ pageX, pageY }: { pageX: number; pageY: number }): string | null {
  const tile = document.elementFromPoint(pageX, pageY)?.closest<HTMLElement>('[data-picture]');
  return tile?.dataset.picture ?? null;
}

/** Marks the view that shows a picture. */
export const pictureMark = (attachmentId: string) => ({ dataSet: { picture: attachmentId } }) as ViewProps;
