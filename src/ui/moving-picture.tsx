import { Image } from 'expo-image';
import { View } from 'react-native';
import type { MovingPictureProps } from './moving-picture-props';

/** Plays as often as its file says. */
export function MovingPicture({
  source,
  playing,
  run = 0,
  label,
  style,
  fadeMs = 0,
  onLoad,
  onError,
}: MovingPictureProps) {
  return (
    <View style={style} accessible={!!label} accessibilityLabel={label}>
      <Image
        key={run}
        source={source}
        style={{ flex: 1 }}
        contentFit="contain"
        cachePolicy="memory-disk"
        autoplay={playing}
        transition={fadeMs}
        accessible={false}
        onLoad={onLoad}
        onError={onError}
      />
    </View>
  );
}
