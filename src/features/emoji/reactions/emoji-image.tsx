import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AnimatedImage } from '@/ui/animated-image';

/** Images loaded once are shown immediately the next time. */
const drawnBefore = new Set<number>();

/** Space that animations have on each side of the emoji, as a fraction of its size. */
const MOTION_ROOM = 12 / 128;

interface PictureOrTextProps {
  source: number | undefined;
  moves: boolean;
  playing: boolean;
  run?: number;
  label: string;
  size: number;
  /** The emoji as text, shown until the image has loaded, or if it cannot be loaded. */
  children: ReactNode;
}

export function EmojiImage({ source, moves, playing, run, label, size, children }: PictureOrTextProps) {
  const [failed, setFailed] = useState<number>();
  const [isDrawn, setDrawn] = useState(() => source !== undefined && drawnBefore.has(source));
  const isPicture = source !== undefined && source !== failed;
  const edge = moves ? -size * MOTION_ROOM : 0;
  return (
    <View style={{ width: size, height: size }}>
      {isPicture && isDrawn ? null : <View style={styles.text}>{children}</View>}
      {isPicture ? (
        <AnimatedImage
          source={source}
          playing={playing}
          run={run}
          label={label}
          style={{ position: 'absolute', top: edge, right: edge, bottom: edge, left: edge }}
          onLoad={() => {
            drawnBefore.add(source);
            setDrawn(true);
          }}
          onError={() => setFailed(source)}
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
