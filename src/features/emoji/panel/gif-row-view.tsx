import { memo, useEffect, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { gifMediaUrl } from '@/api/gifs-api';
import type { GifResult } from '@/model/types/stickers';
import { ImageView } from '@/ui/image-view';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { GIF_GAP, type GifRow } from './gif-rows';

const FADE_MS = 250;

interface GifRowViewProps {
  row: GifRow;
  onSelect(gif: GifResult): void;
}

export const GifRowView = memo(function GifRowView({ row, onSelect }: GifRowViewProps) {
  return (
    <View style={[styles.row, { height: row.height }]}>
      {row.items.map((gif, index) => (
        <Pressable
          key={gif.id}
          accessibilityRole="button"
          accessibilityLabel={gif.title || 'GIF'}
          style={[styles.tile, { width: row.widths[index] }]}
          onPress={() => onSelect(gif)}
        >
          <GifTile gif={gif} />
        </Pressable>
      ))}
    </View>
  );
});

function GifTile({ gif }: { gif: GifResult }) {
  const [isLoaded, setLoaded] = useState(false);
  const [isFadedIn, setFadedIn] = useState(false);
  useEffect(() => {
    if (!isLoaded) return;
    const timer = setTimeout(() => setFadedIn(true), FADE_MS);
    return () => clearTimeout(timer);
  }, [isLoaded]);
  return (
    <>
      {isFadedIn ? null : <MediaBlurPlaceholder seed={gif.id} />}
      <ImageView
        uri={gifMediaUrl(gif.previewUrl)}
        recyclingKey={gif.id}
        fadeMs={FADE_MS}
        onLoad={() => setLoaded(true)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: GIF_GAP, marginBottom: GIF_GAP },
  tile: { height: '100%', borderRadius: 6, overflow: 'hidden' },
});
