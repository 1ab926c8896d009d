import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';
import type { PictureProps } from './picture-props';

/** Covers its box. */
export function Picture({ uri, recyclingKey, blurRadius, fadeMs = 0, onLoad, onError }: PictureProps) {
  return (
    <Image
      source={uri}
      style={StyleSheet.absoluteFill}
      contentFit="cover"
      cachePolicy="memory-disk"
      recyclingKey={recyclingKey}
      blurRadius={blurRadius}
      transition={fadeMs}
      accessible={false}
      onLoad={onLoad}
      onError={onError}
    />
  );
}
