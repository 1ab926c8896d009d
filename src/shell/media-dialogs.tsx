import { usePathname } from 'expo-router';
import { useContext, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useMessageStore } from '@/store/message-store';
import { hasUnsavedScreen } from '@/store/unsaved-work';
import { useAvatarCropStore, useImageViewerStore, useVideoViewerStore } from '@/store/viewer-stores';
import { lockedRef } from '@/ui/inert-ref';
import { lazyComponent } from '@/ui/lazy-component';
import { LockedContext } from '@/ui/window-layers';

const ImageViewerModal = lazyComponent(() =>
  import('@/features/media/viewers/image-viewer').then((file) => file.ImageViewerModal),
);
const VideoViewerModal = lazyComponent(() =>
  import('@/features/media/viewers/video-viewer').then((file) => file.VideoViewerModal),
);
const AvatarCropModal = lazyComponent(() =>
  import('@/features/media/avatar/avatar-crop').then((file) => file.AvatarCropModal),
);

/** Full-window image and video viewers: above every screen, below the lock, still open after unlocking. */
export function MediaDialogs() {
  const showsImages = useImageViewerStore(
    ({ attachments }) => attachments !== null && attachments.length > 0,
  );
  const showsVideo = useVideoViewerStore(({ attachment }) => attachment !== null);
  const cropsAvatar = useAvatarCropStore(({ session }) => session !== null);
  const isLocked = useContext(LockedContext);
  const path = usePathname();
  // Browser back navigation and notifications lead to another screen, which must not be covered by a viewer.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of screen closes them
  useEffect(
    () => () => {
      if (!hasUnsavedScreen()) closeDialogs();
    },
    [path],
  );
  // Loaded in advance: a tapped image must not wait for code.
  const isChatOpen = useMessageStore((state) => state.activeConversationId !== null);
  useEffect(() => {
    if (!isChatOpen) return;
    void ImageViewerModal.fetch();
    void VideoViewerModal.fetch();
  }, [isChatOpen]);
  return (
    <View style={styles.layer} ref={lockedRef(isLocked)}>
      {cropsAvatar ? <AvatarCropModal /> : null}
      {showsImages ? <ImageViewerModal /> : null}
      {showsVideo ? <VideoViewerModal /> : null}
    </View>
  );
}

function closeDialogs() {
  useImageViewerStore.getState().close();
  useVideoViewerStore.getState().close();
  useAvatarCropStore.getState().close();
}

const styles = StyleSheet.create({
  // Separate stacking context: the `zIndex` values of the viewers only apply within it.
  layer: { ...StyleSheet.absoluteFill, zIndex: 0, pointerEvents: 'box-none' },
});
