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
        key={useFreshViews(source, run)}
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

/** The same image restarts only in a new view. Another one replaces it without a gap if the view stays. */
function useFreshViews(source: string | number, run: number): number {
  const [shown, setShown] = useState({ source, run, views: 0 });
  if (shown.source !== source || shown.run !== run) {
    setShown({ source, run, views: shown.source === source ? shown.views + 1 : shown.views });
  }
  return shown.views;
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
