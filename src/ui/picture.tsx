import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';
import type { PictureProps } from './picture-props';

/** Covers its box. */
export function Picture({ uri, isWhole, recyclingKey, blurRadius, fadeMs = 0, ...events }: PictureProps) {
  return (
    <Image
      source={uri}
      style={StyleSheet.absoluteFill}
      contentFit={isWhole ? 'contain' : 'cover'}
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
