import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';
import type { RasterStickerProps } from './raster-sticker-props';

export function RasterSticker({ url, canFetch, onLoad, onError }: RasterStickerProps) {
  return canFetch ? (
    <Image
      source={url}
      style={StyleSheet.absoluteFill}
      contentFit="contain"
      cachePolicy="memory-disk"
      accessible={false}
      onLoad={onLoad}
      onError={onError}
    />
  ) : null;
}
