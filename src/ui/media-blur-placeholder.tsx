import { BlurTargetView, BlurView } from 'expo-blur';
import { type ComponentRef, useRef } from 'react';
import { Platform, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { ImageView } from './image-view';
import { placeholderPattern } from './placeholder-pattern';

/** Phones blur the small image itself, browsers the enlarged one. */
const POSTER_BLUR = Platform.OS === 'web' ? 8 : 6;
const THUMB_BLUR = Platform.OS === 'web' ? 12 : 1;
/** A blur at full size fades at the edges, which are kept out of view. */
const HIDDEN_EDGE = Platform.OS === 'web' ? -24 : 0;
/** Browsers draw such a small image immediately. */
const FADE_MS = Platform.OS === 'web' ? 0 : 120;

interface MediaBlurPlaceholderProps {
  /** Determines the colours; usually the attachment's ID. */
  seed: string;
  /** The previews included in the message: base64-encoded JPEGs. */
  thumb?: string;
  poster?: string;
  style?: StyleProp<ViewStyle>;
}

/** Fills a box until its image or video has loaded. */
export function MediaBlurPlaceholder({ seed, thumb, poster, style }: MediaBlurPlaceholderProps) {
  const { baseColor, blobs } = placeholderPattern(seed);
  const preview = poster || thumb;
  return (
    <View style={[styles.box, { backgroundColor: baseColor }, style]} pointerEvents="none">
      {preview ? (
        <View style={styles.preview}>
          <ImageView
            uri={`data:image/jpeg;base64,${preview}`}
            blurRadius={poster ? POSTER_BLUR : THUMB_BLUR}
            fadeMs={FADE_MS}
            syncDecoding
          />
        </View>
      ) : (
        <BlurredBlobs blobs={blobs} />
      )}
    </View>
  );
}

function BlurredBlobs({ blobs }: { blobs: ViewStyle[] }) {
  const layer = useRef<ComponentRef<typeof View>>(null);
  return (
    <>
      <BlurTargetView ref={layer} style={StyleSheet.absoluteFill}>
        {blobs.map((blob) => (
          <View key={String(blob.left)} style={[styles.blob, blob]} />
        ))}
      </BlurTargetView>
      <BlurView
        style={StyleSheet.absoluteFill}
        blurTarget={layer}
        blurMethod="dimezisBlurView"
        blurReductionFactor={2}
        intensity={45}
        tint="dark"
      />
    </>
  );
}

const styles = StyleSheet.create({
  box: { ...StyleSheet.absoluteFill, overflow: 'hidden' },
  preview: {
    position: 'absolute',
    top: HIDDEN_EDGE,
    right: HIDDEN_EDGE,
    bottom: HIDDEN_EDGE,
    left: HIDDEN_EDGE,
  },
  blob: { position: 'absolute', borderRadius: 9999 },
});
