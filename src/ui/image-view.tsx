import { Image } from 'expo-image';
import { useEffect, useState } from 'react';
import { Image as PlainImage, StyleSheet } from 'react-native';
import { MAX_PHOTO_PIXELS, readImageInfo } from '@/model/image-info';
import { readStartSync } from '@/platform/files';
import type { ImageViewProps } from './image-view-props';
import { OversizedImage } from './oversized-image';

/** Android refuses to draw images of more than 100 MB, and each pixel takes four bytes. */
const MAX_DRAWABLE_PIXELS = 25_000_000;

/** Enough of a file to include the image's dimensions in every format but JPEG. */
const START_BYTES = 1024;

/** An image that covers its box. */
export function ImageView(props: ImageViewProps) {
  return isOversized(props.uri) ? <OversizedImage onError={props.onError} /> : <RegularImage {...props} />;
}

/**
 * Returns whether decoding the image would exhaust the memory. JPEGs cannot: they are decoded at a reduced
 * size.
 */
function isOversized(uri: string): boolean {
  const start = readStartSync(uri, START_BYTES);
  const info = start && readImageInfo(start);
  return info !== null && info.mime !== 'image/jpeg' && info.width * info.height > MAX_PHOTO_PIXELS;
}

function RegularImage({
  uri,
  isContained,
  isFullResolution,
  recyclingKey,
  blurRadius,
  fadeMs = 0,
  ...events
}: ImageViewProps) {
  const isFullyDrawable = useIsFullyDrawable(isFullResolution ? uri : null);
  return (
    <Image
      source={uri}
      style={StyleSheet.absoluteFill}
      contentFit={isContained ? 'contain' : 'cover'}
      allowDownscaling={!isFullyDrawable}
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

/**
 * Returns whether the device can draw all pixels of the image. The size stated in its message may be wrong.
 */
function useIsFullyDrawable(uri: string | null): boolean {
  const [drawableUri, setDrawableUri] = useState<string | null>(null);
  useEffect(() => {
    if (!uri) return;
    PlainImage.getSize(uri).then(
      ({ width, height }) => width * height <= MAX_DRAWABLE_PIXELS && setDrawableUri(uri),
      () => {}, // rendered at a reduced resolution, like an image that is too large
    );
  }, [uri]);
  return uri !== null && drawableUri === uri;
}
