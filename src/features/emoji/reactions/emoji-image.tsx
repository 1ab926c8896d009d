import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AnimatedImage } from '@/ui/animated-image';

/** Images loaded once are shown immediately the next time. */
const loadedSources = new Set<number>();

/** Space that animations have on each side of the emoji, as a fraction of its size. */
const ANIMATION_PADDING = 12 / 128;

interface EmojiImageProps {
  source: number | undefined;
  isAnimated: boolean;
  playing: boolean;
  run?: number;
  label: string;
  size: number;
  /** The emoji as text, shown until the image has loaded, or if it cannot be loaded. */
  children: ReactNode;
}

export function EmojiImage({ source, isAnimated, playing, run, label, size, children }: EmojiImageProps) {
  const [failedSource, setFailedSource] = useState<number>();
  const [isLoaded, setLoaded] = useState(() => source !== undefined && loadedSources.has(source));
  const hasImage = source !== undefined && source !== failedSource;
  const inset = isAnimated ? -size * ANIMATION_PADDING : 0;
  return (
    <View style={{ width: size, height: size }}>
      {hasImage && isLoaded ? null : <View style={styles.text}>{children}</View>}
      {hasImage ? (
        <AnimatedImage
          source={source}
          playing={playing}
          run={run}
          label={label}
          style={{ position: 'absolute', top: inset, right: inset, bottom: inset, left: inset }}
          onLoad={() => {
            loadedSources.add(source);
            setLoaded(true);
          }}
          onError={() => setFailedSource(source)}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  // Wider than the image, because the glyphs of some devices are.
  text: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: -8,
    right: -8,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
