import { Image } from 'expo-image';
import { useEffect, useState } from 'react';
import { Image as PlainImage, StyleSheet } from 'react-native';
import { FILE_PIXELS, measurePicture } from '@/model/picture-sides';
import { readStartNow } from '@/platform/files';
import type { PictureProps } from './picture-props';
import { UnshownPicture } from './unshown-picture';

/** Android refuses to draw a picture of more than 100 MB, and each pixel has four bytes. */
const MOST_PIXELS = 25_000_000;

/** Says how large a picture is, but for JPEGs. */
const START_BYTES = 1024;

/** Covers its box. */
export function Picture(props: PictureProps) {
  return isBoundless(props.uri) ? <UnshownPicture onError={props.onError} /> : <ShownPicture {...props} />;
}

/** A file of a few bytes that would take all memory: where others are opened smaller than they are, it is not. */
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

/** Whether the device can draw all its pixels. What a message says of its size may be wrong. */
function useIsDrawable(uri: string | null): boolean {
  const [drawable, setDrawable] = useState<string | null>(null);
  useEffect(() => {
    if (!uri) return;
    PlainImage.getSize(uri).then(
      ({ width, height }) => width * height <= MOST_PIXELS && setDrawable(uri),
      () => {}, // it is drawn as others are
    );
  }, [uri]);
  return uri !== null && drawable === uri;
}
