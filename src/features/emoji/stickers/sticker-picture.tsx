import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';
import type { StickerPictureProps } from './sticker-picture-props';

export function StickerPicture({ address, mayFetch, onLoad, onError }: StickerPictureProps) {
  return mayFetch ? (
    <Image
      source={address}
      style={StyleSheet.absoluteFill}
      contentFit="contain"
      cachePolicy="memory-disk"
      accessible={false}
      onLoad={onLoad}
      onError={onError}
    />
  ) : null;
}
