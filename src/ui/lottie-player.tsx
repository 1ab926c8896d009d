import LottieView from 'lottie-react-native';
import { StyleSheet } from 'react-native';
import type { LottiePlayerProps } from './lottie-player-props';

export function LottiePlayer({ animation, playing, loop, progress, onLoad, onError }: LottiePlayerProps) {
  return (
    <LottieView
      key={String(playing)} // starts over each time
      // Without "file://", Android reads the file itself, once for all players that show it.
      source={{ uri: decodeURI(String(animation)).replace(/^file:\/\//, '') }}
      style={StyleSheet.absoluteFill}
      resizeMode="contain"
      renderMode="HARDWARE"
      cacheComposition
      autoPlay={playing}
      loop={playing && loop}
      progress={playing ? undefined : progress}
      onAnimationLoaded={onLoad}
      onAnimationFailure={onError}
    />
  );
}
