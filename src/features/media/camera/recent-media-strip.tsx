import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { FlatList, Pressable, StyleSheet, View } from 'react-native';
import type { GalleryItem, PickedMedia } from '@/model/types/media';
import { ImageView } from '@/ui/image-view';
import { pressFade } from '@/ui/press-fill';
import {
  ensureGalleryPermission,
  isGalleryAvailable,
  loadRecentMedia,
  toPickedMedia,
} from '../gallery/recent-media';

const MAX_ITEMS = 30;

/** Returns the latest items of the device's gallery, or none until they are loaded, or if that fails. */
export function useRecentMedia(canRequestPermission: boolean): GalleryItem[] {
  const [items, setItems] = useState<GalleryItem[]>([]);
  useEffect(() => {
    if (!canRequestPermission || !isGalleryAvailable()) return;
    let isCancelled = false;
    const load = async () => {
      const recent = (await ensureGalleryPermission()) ? await loadRecentMedia(MAX_ITEMS) : [];
      if (!isCancelled) setItems(recent);
    };
    load().catch(() => {}); // the camera works without them
    return () => {
      isCancelled = true;
    };
  }, [canRequestPermission]);
  return items;
}

/** Recent photos and videos to pick from. */
export function RecentMediaStrip({
  items,
  onPick,
}: {
  items: GalleryItem[];
  onPick(media: PickedMedia): void;
}) {
  return (
    <FlatList
      horizontal
      data={items}
      keyExtractor={({ id }) => id}
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.items}
      renderItem={({ item }) => (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={`Прикрепить ${item.name}`}
          style={pressFade(styles.item)}
          onPress={() => onPick(toPickedMedia(item))}
        >
          <ImageView uri={item.uri} />
          {item.kind === 'video' ? (
            <View style={styles.badge}>
              <Feather name="video" size={12} color="#FFFFFF" />
            </View>
          ) : null}
        </Pressable>
      )}
    />
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0, alignSelf: 'stretch' },
  items: { flexGrow: 1, justifyContent: 'center', gap: 6, paddingHorizontal: 12 },
  item: { width: 72, height: 72, borderRadius: 10, overflow: 'hidden', backgroundColor: '#222222' },
  badge: {
    position: 'absolute',
    bottom: 4,
    left: 4,
    paddingHorizontal: 5,
    paddingVertical: 3,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
});
