import { Image } from 'expo-image';
import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import type { AnimatedImageProps } from './animated-image-props';

/** Repeats as often as its file says. */
export function AnimatedImage(props: AnimatedImageProps) {
  const { source, playing, run = 0, label, style, fadeMs = 0, onLoad, onError } = props;
  return (
    <View style={style} accessible={!!label} accessibilityLabel={label}>
      <Image
        key={useRestartCount(source, run)}
        ref={usePlayback(playing)}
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

/**
 * Counts the restarts of the same image, each of which needs a new view. If the source changes, the view
 * stays, so that the new image replaces the old one without a gap.
 */
function useRestartCount(source: string | number, run: number): number {
  const [current, setCurrent] = useState({ source, run, restarts: 0 });
  if (current.source !== source || current.run !== run) {
    setCurrent({
      source,
      run,
      restarts: current.source === source ? current.restarts + 1 : current.restarts,
    });
  }
  return current.restarts;
}

/** `autoplay` only applies when the image loads. */
function usePlayback(playing: boolean) {
  const image = useRef<Image>(null);
  const wasPlaying = useRef(playing);
  useEffect(() => {
    if (wasPlaying.current === playing) return;
    wasPlaying.current = playing;
    void (playing ? image.current?.startAnimating() : image.current?.stopAnimating());
  }, [playing]);
  return image;
}
