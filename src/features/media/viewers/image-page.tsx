import Feather from '@expo/vector-icons/Feather';
import { useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import type { MessageAttachment } from '@/model/contents/attachments';
import { ImageView } from '@/ui/image-view';
import { useTheme } from '@/ui/theme/use-theme';
import { useCachedAttachmentUri } from './cached-uri';
import { saveImage } from './image-viewer-menu';
import { MediaError } from './media-error';
import type { ViewerMotion } from './viewer-gestures';

/** Initial scale of the page that appears while another one is dragged aside. */
const PEEK_MIN_SCALE = 0.88;
/** How much a page shrinks when it is dragged aside. */
const MAX_SHRINK = 0.15;
/** Invisible but rendered, so that the image is decoded before its page is shown. */
const HIDDEN_OPACITY = 0.001;

interface ImagePageProps {
  attachment: MessageAttachment;
  /** The message was deleted, and the image with it. */
  isDeleted: boolean;
  index: number;
  /** Shown as soon as it is rendered, rather than when the user swipes to it. */
  isRequested: boolean;
  isCurrent: boolean;
  motion: ViewerMotion;
  /** Called when the page can be shown, either with its image or with a message instead. */
  onReady(): void;
  /** Called for a tap on one of the page's own buttons, which the gestures also receive. */
  onPress(): void;
}

/** One image filling the window: the current one, or one waiting behind it. */
export function ImagePage(props: ImagePageProps) {
  const { attachment, isDeleted, index, isRequested, isCurrent, motion, onReady, onPress } = props;
  const file = useCachedAttachmentUri(attachment);
  const { isFailed, retry } = file;
  const cachedUri = isDeleted ? null : file.cachedUri;
  const [syncDecoding] = useState(isRequested);
  /** URI of an image that failed to load. */
  const [brokenUri, setBrokenUri] = useState<string | null>(null);
  const notifyReady = useEffectEvent(onReady);
  useEffect(() => {
    if (cachedUri === null) notifyReady();
  }, [cachedUri]);

  const { page, scale, x, y, swipeOffset, progress } = motion;
  const style = useAnimatedStyle(() => {
    const pageOffset = index - page.get();
    if (pageOffset === 0) {
      const draggedScale = scale.get() * (1 - MAX_SHRINK * progress.get());
      const dragTransform = [
        { translateX: x.get() + swipeOffset.get() },
        { translateY: y.get() },
        { scale: draggedScale },
      ];
      return { zIndex: 1, opacity: 1, transform: dragTransform };
    }
    // Dragging to the left (a negative offset) uncovers the next page, dragging to the right the previous
    // one.
    const isOnUncoveredSide = pageOffset * swipeOffset.get() < 0;
    const isPeeking = isOnUncoveredSide && Math.abs(pageOffset) === 1;
    const peekScale = PEEK_MIN_SCALE + progress.get() * (1 - PEEK_MIN_SCALE);
    const waitingTransform = [{ translateX: 0 }, { translateY: 0 }, { scale: isPeeking ? peekScale : 1 }];
    return { zIndex: 0, opacity: isPeeking ? progress.get() : HIDDEN_OPACITY, transform: waitingTransform };
  });
  const renderContent = () => {
    if (isDeleted) return <MediaError text="Фото удалено" />;
    if (cachedUri && cachedUri === brokenUri) {
      return (
        <MediaError
          text="Не удалось открыть изображение"
          onDownload={() => {
            onPress();
            void saveImage(cachedUri, attachment);
          }}
        />
      );
    }
    if (cachedUri) {
      return (
        <ImageView
          uri={cachedUri}
          isContained
          isFullResolution={isCurrent}
          syncDecoding={syncDecoding}
          onLoad={onReady}
          onError={() => {
            setBrokenUri(cachedUri);
            onReady();
          }}
        />
      );
    }
    if (!isCurrent || cachedUri === undefined) return null;
    return (
      <LoadingState
        isFailed={isFailed}
        onRetry={() => {
          onPress();
          retry();
        }}
      />
    );
  };
  return (
    <Animated.View
      style={[styles.page, style]}
      role={cachedUri ? 'img' : undefined}
      aria-label={cachedUri ? 'Фото' : undefined}
      aria-hidden={!isCurrent}
    >
      {renderContent()}
    </Animated.View>
  );
}

function LoadingState({ isFailed, onRetry }: { isFailed: boolean; onRetry(): void }) {
  const { colors } = useTheme();
  if (!isFailed) return <ActivityIndicator size="large" color={colors.accent} style={styles.spinner} />;
  return (
    <Pressable style={styles.failed} onPress={onRetry} accessibilityRole="button">
      <Feather name="arrow-down" size={28} color="#FFFFFF" />
      <Text style={styles.failedText}>Не удалось загрузить — нажмите, чтобы повторить</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  page: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  spinner: { pointerEvents: 'none' },
  failed: { maxWidth: 280, alignItems: 'center', gap: 10, padding: 16 },
  failedText: { color: '#FFFFFF', fontSize: 15, lineHeight: 20, textAlign: 'center' },
});
