import { Image } from 'expo-image';
import { useEffect, useState } from 'react';
import { Image as PlainImage, StyleSheet } from 'react-native';
import { FILE_PIXELS, measurePicture } from '@/model/picture-sides';
import { readStartNow } from '@/platform/files';
import type { PictureProps } from './picture-props';
import { UnshownPicture } from './unshown-picture';

/** Android refuses to draw images of more than 100 MB, and each pixel takes four bytes. */
const MOST_PIXELS = 25_000_000;

/** Contains the dimensions of an image, except for JPEGs. */
const START_BYTES = 1024;

/** An image that covers its box. */
export function Picture(props: PictureProps) {
  return isBoundless(props.uri) ? <UnshownPicture onError={props.onError} /> : <ShownPicture {...props} />;
}

/** Whether a small file would take all memory: unlike others, it would not be decoded at a reduced size. */
function isBoundless(uri: string): boolean {
  const start = readStartNow(uri, START_BYTES);
  const sides = start && measurePicture(start);
  return sides !== null && sides.mime !== 'image/jpeg' && sides.width * sides.height > FILE_PIXELS;
}

function ShownPicture({
  uri,
  isWhole,
  isSharp,
  recyclingKey,
  blurRadius,
  fadeMs = 0,
  ...events
}: PictureProps) {
  const isDrawable = useIsDrawable(isSharp ? uri : null);
  return (
    <Image
      source={uri}
      style={StyleSheet.absoluteFill}
      contentFit={isWhole ? 'contain' : 'cover'}
      allowDownscaling={!isDrawable}
      cachePolicy="memory-disk"
      recyclingKey={recyclingKey}
      blurRadius={blurRadius}
      transition={fadeMs}
      accessible={false}
      onLoad={events.onLoad}
      onError={events.onError}
    />
  );
}

/** Whether the device can draw all of its pixels. The size stated in the message may be wrong. */
function useIsDrawable(uri: string | null): boolean {
  const [drawable, setDrawable] = useState<string | null>(null);
  useEffect(() => {
    if (!uri) return;
    PlainImage.getSize(uri).then(
      ({ width, height }) => width * height <= MOST_PIXELS && setDrawable(uri),
      () => {}, // it is drawn like the others
    );
  }, [uri]);
  return uri !== null && drawable === uri;
}
