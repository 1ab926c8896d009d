export const VIDEO_WIDTH = 240;
export const MAX_VIDEO_HEIGHT_RATIO = 1.2;
export const DEFAULT_ASPECT = 16 / 9;
export const VIDEO_NOTE_SIZE = 140;

const DEFAULT_IMAGE_ASPECT = 4 / 3;
const MAX_IMAGE_HEIGHT_RATIO = 1.2;

interface PixelSize {
  width?: number | null;
  height?: number | null;
}

const getAspectRatio = ({ width, height }: PixelSize): number | null =>
  width && height ? width / height : null;

/** Returns the height of a single image; a taller one is cropped. */
export function getImageHeight(boxWidth: number, image: PixelSize): number {
  return Math.min(
    boxWidth / (getAspectRatio(image) ?? DEFAULT_IMAGE_ASPECT),
    boxWidth * MAX_IMAGE_HEIGHT_RATIO,
  );
}

/** `frameAspect` is the aspect ratio of a frame of the video, for a message without dimensions. */
export function getVideoHeight(boxWidth: number, video: PixelSize, frameAspect?: number | null): number {
  const aspect = getAspectRatio(video) ?? frameAspect ?? DEFAULT_ASPECT;
  return Math.round(Math.min(boxWidth / aspect, boxWidth * MAX_VIDEO_HEIGHT_RATIO));
}

/** Returns the height of a document's card; one with an image is higher than one with an icon. */
export const getDocumentHeight = ({ mime }: { mime: string }) => (/^(image|video)\//.test(mime) ? 84 : 72);
