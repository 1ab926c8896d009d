import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { gifMediaUrl } from '@/api/gifs-api';
import type { GifLink } from '@/model/contents/gif-link';
import { ImageView } from '@/ui/image-view';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { GIF_GAP, gifBoxHeight } from './gif-size';

interface GifLinkViewProps {
  gif: GifLink;
  maxWidth?: number;
  /** Nothing in it can be tapped. */
  disabled?: boolean;
}

/** A GIF sent as a link. It has its final size from the start. */
export function GifLinkView({ gif, maxWidth = 220, disabled = false }: GifLinkViewProps) {
  const [attempt, setAttempt] = useState(0);
  const [hasFailed, setFailed] = useState(false);
  const retry = () => {
    setFailed(false);
    setAttempt(attempt + 1);
  };
  return (
    <View style={[styles.box, { width: maxWidth, height: gifBoxHeight(gif, maxWidth) }]}>
      <MediaBlurPlaceholder seed={gif.id} />
      <ImageView
        key={attempt}
        uri={gifMediaUrl(gif.url)}
        fadeMs={150}
        onLoad={() => setFailed(false)}
        onError={() => setFailed(true)}
      />
      {hasFailed ? (
        <Pressable
          accessibilityRole="button"
          style={styles.failure}
          pointerEvents={disabled ? 'none' : 'auto'}
          onPress={retry}
        >
          <Text style={styles.failureText}>Не загрузилась. Повторить</Text>
        </Pressable>
      ) : null}
      <View style={styles.badge} pointerEvents="none">
        <Text style={styles.badgeText}>GIF</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  box: { marginBottom: GIF_GAP, borderRadius: 12, overflow: 'hidden' },
  failure: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.35)',
  },
  failureText: { color: '#FFFFFF', fontWeight: '600', textAlign: 'center' },
  badge: {
    position: 'absolute',
    top: 8,
    left: 8,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 6,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  badgeText: { color: '#FFFFFF', fontSize: 11, fontWeight: '700' },
});
