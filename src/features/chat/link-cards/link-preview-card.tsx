import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { LinkPreview } from '@/api/link-previews-api';
import {
  getCachedLinkPreview,
  getLinkPreview,
  getStoredLinkPreview,
  isUsefulPreview,
} from '@/store/link-previews';
import { makeStyles } from '@/ui/theme/make-styles';
import { REQUEST_DELAY_MS, useCardFrame } from './card-frame';

interface LinkPreviewCardProps {
  url: string;
  /** In the colours of the user's own messages. */
  own: boolean;
  onOpen(url: string): void;
  disabled?: boolean;
}

/** Previews a web page. Renders nothing until the preview has loaded. */
export function LinkPreviewCard({ url, own, onOpen, disabled }: LinkPreviewCardProps) {
  const styles = useStyles();
  const frame = useCardFrame(own);
  const preview = useLinkPreview(url);
  if (!preview || !isUsefulPreview(preview)) return null;
  const { title, description, imageUrl, siteName, videoProvider } = preview;
  return (
    <Pressable
      accessibilityRole="link"
      accessibilityLabel={title || siteName || url}
      pointerEvents={disabled ? 'none' : 'auto'}
      style={({ pressed }) => [frame, pressed && { opacity: 0.85 }]}
      onPress={() => onOpen(url)}
    >
      {imageUrl ? (
        <View style={styles.image} aria-hidden>
          <Image
            source={imageUrl}
            style={StyleSheet.absoluteFill}
            contentFit="cover"
            cachePolicy="memory-disk"
            priority="low"
            accessible={false}
          />
          {videoProvider ? (
            <View style={styles.overlay}>
              <Feather name="play" size={20} color="#FFFFFF" />
            </View>
          ) : null}
        </View>
      ) : null}
      <View style={styles.texts}>
        {siteName ? (
          <Text numberOfLines={1} style={[styles.site, own && styles.ownMeta]}>
            {siteName}
          </Text>
        ) : null}
        {title ? (
          <Text numberOfLines={2} style={[styles.title, own && styles.ownTitle]}>
            {title}
          </Text>
        ) : null}
        {description ? (
          <Text numberOfLines={3} style={[styles.description, own && styles.ownMeta]}>
            {description}
          </Text>
        ) : null}
      </View>
    </Pressable>
  );
}

function useLinkPreview(url: string): LinkPreview | undefined {
  const [result, setResult] = useState<{ url: string; preview: LinkPreview }>();
  const cached = getCachedLinkPreview(url);
  const isCached = cached !== undefined;
  useEffect(() => {
    if (isCached) return;
    let isCancelled = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = (preview: LinkPreview) => {
      if (!isCancelled) setResult({ url, preview });
    };
    void getStoredLinkPreview(url).then((storedPreview) => {
      if (storedPreview) show(storedPreview);
      else if (!isCancelled)
        timer = setTimeout(() => getLinkPreview(url).then(show, () => {}), REQUEST_DELAY_MS);
    });
    return () => {
      isCancelled = true;
      clearTimeout(timer);
    };
  }, [url, isCached]);
  return cached ?? (result?.url === url ? result.preview : undefined);
}

const useStyles = makeStyles((colors) => ({
  image: { width: '100%', aspectRatio: 1.9, backgroundColor: colors.surfaceElevated },
  overlay: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.25)',
  },
  texts: { gap: 2, paddingHorizontal: 10, paddingVertical: 8 },
  site: { color: colors.textSecondary, fontSize: 12, fontWeight: '600' },
  title: { color: colors.text, fontSize: 14, fontWeight: '700' },
  description: { color: colors.textSecondary, fontSize: 13 },
  ownMeta: { color: colors.bubbleOwnMeta },
  ownTitle: { color: colors.bubbleOwnText },
}));
