import { usePathname } from 'expo-router';
import { useContext, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useMessageStore } from '@/store/message-store';
import { hasUnsavedScreen } from '@/store/unsaved-work';
import { useAvatarCropStore, useImageViewerStore, useVideoViewerStore } from '@/store/viewer-stores';
import { fetchedLater } from '@/ui/fetched-later';
import { lockedAway } from '@/ui/out-of-reach';
import { LockedContext } from '@/ui/window-layers';

const ImageViewerModal = fetchedLater(() =>
  import('@/features/media/viewers/image-viewer').then((file) => file.ImageViewerModal),
);
const VideoViewerModal = fetchedLater(() =>
  import('@/features/media/viewers/video-viewer').then((file) => file.VideoViewerModal),
);
const AvatarCropModal = fetchedLater(() =>
  import('@/features/media/avatar/avatar-crop').then((file) => file.AvatarCropModal),
);

/** Pictures and videos over the whole window. They lie above every screen and below the lock, and are there after it. */
export function MediaDialogs() {
  const showsPictures = useImageViewerStore(
    ({ attachments }) => attachments !== null && attachments.length > 0,
  );
  const showsVideo = useVideoViewerStore(({ attachment }) => attachment !== null);
  const cropsAvatar = useAvatarCropStore(({ session }) => session !== null);
  const isLocked = useContext(LockedContext);
  const path = usePathname();
  // A browser's way back, and a notification, lead to another screen, which must not lie under them.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another screen is what closes them
  useEffect(
    () => () => {
      if (!hasUnsavedScreen()) closeDialogs();
    },
    [path],
  );
  // A picture that was tapped must not wait for a script.
  const isChatOpen = useMessageStore((state) => state.activeConversationId !== null);
  useEffect(() => {
    if (!isChatOpen) return;
    void ImageViewerModal.fetch();
    void VideoViewerModal.fetch();
  }, [isChatOpen]);
  return (
    <View style={styles.layer} ref={lockedAway(isLocked)}>
      {cropsAvatar ? <AvatarCropModal /> : null}
      {showsPictures ? <ImageViewerModal /> : null}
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
  // A layer of its own: the numbers by which they lie above each other count only here.
  layer: { ...StyleSheet.absoluteFill, zIndex: 0, pointerEvents: 'box-none' },
});
