import { type ComponentRef, type ReactNode, useEffect, useRef, useState } from 'react';
import { Keyboard, Platform, StyleSheet, View } from 'react-native';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import Animated, { useAnimatedStyle, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import { shareFile } from '@/platform/share-file';
import { onAudioFocusLost, useVideoNotePlaybackStore } from '@/store/audio-focus';
import { noteHiddenChatsActivity } from '@/store/hidden-chats-store';
import { toast } from '@/store/toast';
import { useVideoViewerStore } from '@/store/viewer-stores';
import { useBackPress, useFocusTrap, useLayerFocus } from '@/ui/back-press';
import { Cover } from '@/ui/cover';
import { inertRef } from '@/ui/inert-ref';
import { useAllowLandscapeWhileMounted } from '@/ui/orientation';
import { useIsKeyboardVisible } from '@/ui/use-is-keyboard-visible';
import { fetchAttachmentFile } from '../fetch-file';
import { saveFileToDeviceGallery } from '../gallery/save-file';
import { MediaViewerReactionBar } from './reaction-bar';
import { ScrubBar } from './scrub-bar';
import { useVideoSource } from './use-video-source';
import { useViewerExit } from './use-viewer-exit';
import { VideoArea } from './video-area';
import { createVideoPlayback, type VideoPlayback } from './video-playback';
import { ViewerHeader, ViewerHeaderButton } from './viewer-header';
import { MediaViewerMenu } from './viewer-menu';

const FADE_MS = 220;
/** Distance from the safe area at the top. */
const MENU_TOP = 60;
const SAVED_MESSAGE = Platform.OS === 'web' ? 'Сохранено в загрузки' : 'Видео сохранено в галерею';

export function VideoViewerModal() {
  const { attachment, actions, isDeleted, close } = useVideoViewerStore();
  if (!attachment) return null;
  return (
    <Cover>
      <VideoViewerContent
        key={attachment.attachmentId}
        attachment={attachment}
        actions={actions}
        isDeleted={isDeleted}
        onClose={close}
      />
    </Cover>
  );
}

interface VideoViewerContentProps {
  attachment: MessageAttachment;
  actions: MediaViewerActions | null;
  isDeleted: boolean;
  onClose(): void;
}

function VideoViewerContent({ attachment, actions, isDeleted, onClose }: VideoViewerContentProps) {
  // Playback continues if the same video is opened again as a new object.
  const [video] = useState(attachment);
  const layer = useRef<ComponentRef<typeof View>>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [playback] = useState(() => createVideoPlayback(video.durationSeconds ?? 0));
  const isPlaying = useStore(playback.store, (state) => state.isPlaying);
  const isKeyboardVisible = useIsKeyboardVisible();
  const [isComposing, setComposing] = useState(false);
  const { top, bottom } = useSafeAreaInsets();
  const source = useVideoSource(video);
  const { isSaving, save } = useSaveVideo(video);
  const { setHasUnsentReply, leave, leaveThen } = useViewerExit(onClose);

  useAllowLandscapeWhileMounted();
  useAudioFocus(video.attachmentId, playback);
  useLayerFocus(layer);
  useFocusTrap(layer, /* withArrows */ false);
  useBackPress(true, () => {
    if (isKeyboardVisible) return Keyboard.dismiss();
    leave();
  });

  const { senderName, createdAt, canDelete, onForward, onReply, onDelete } = actions ?? {};
  const forward = leaveThen(onForward);
  return (
    <View
      ref={layer}
      style={styles.viewer}
      role="dialog"
      aria-label="Просмотр видео"
      aria-modal
      tabIndex={-1}
    >
      <VideoArea source={source} isDeleted={isDeleted} playback={playback} onDownload={save} />
      <Controls isVisible={!isPlaying} edge="top">
        <ViewerHeader title={senderName || video.name || 'Видео'} createdAt={createdAt} onBack={leave}>
          <ViewerHeaderButton
            icon="download"
            label="Сохранить видео"
            disabled={isSaving || isDeleted}
            onPress={save}
          />
          {forward ? <ViewerHeaderButton icon="corner-up-right" label="Переслать" onPress={forward} /> : null}
          <ViewerHeaderButton icon="more-vertical" label="Ещё" onPress={() => setMenuOpen(true)} />
        </ViewerHeader>
      </Controls>
      <Controls isVisible={!isPlaying || isKeyboardVisible || isComposing} edge="bottom">
        <KeyboardStickyView style={[styles.band, { paddingBottom: isKeyboardVisible ? 10 : bottom + 12 }]}>
          <MediaViewerReactionBar
            actions={actions}
            bottomInset={0}
            isKeyboardVisible={isKeyboardVisible}
            onClose={onClose}
            onComposing={setComposing}
            onUnsentReplyChange={setHasUnsentReply}
          />
          <ScrubBar
            playback={playback}
            loadedFraction={source.isStream && source.isDownloading ? source.progress : null}
          />
        </KeyboardStickyView>
      </Controls>
      {isMenuOpen ? (
        <MediaViewerMenu
          topOffset={top + MENU_TOP}
          canDownload={!isDeleted}
          onDownload={save}
          onShare={() => void share(video)}
          onReply={leaveThen(onReply)}
          canDelete={canDelete}
          onDelete={leaveThen(onDelete)}
          onClose={() => setMenuOpen(false)}
        />
      ) : null}
    </View>
  );
}

interface ControlsProps {
  isVisible: boolean;
  edge: 'top' | 'bottom';
  children: ReactNode;
}

/** Controls over the video, hidden while it plays. */
function Controls({ isVisible, edge, children }: ControlsProps) {
  const fade = useAnimatedStyle(() => ({ opacity: withTiming(isVisible ? 1 : 0, { duration: FADE_MS }) }));
  return (
    <View
      style={[styles.controls, styles[edge]]}
      pointerEvents={isVisible ? 'box-none' : 'none'}
      ref={inertRef(!isVisible)}
    >
      <Animated.View style={fade} pointerEvents="box-none">
        {children}
      </Animated.View>
    </View>
  );
}

/** Stops other playback, and pauses the video when something else starts. */
function useAudioFocus(attachmentId: string, playback: VideoPlayback) {
  useEffect(() => {
    const { play, stop } = useVideoNotePlaybackStore.getState();
    play(attachmentId);
    const cleanups = [
      onAudioFocusLost(attachmentId, playback.pause),
      playback.store.subscribe(({ isPlaying }, previous) => {
        if (isPlaying) noteHiddenChatsActivity(); // a user who is watching does not touch the screen
        if (isPlaying && !previous.isPlaying) play(attachmentId);
      }),
    ];
    return () => {
      for (const cleanup of cleanups) cleanup();
      stop(attachmentId);
    };
  }, [attachmentId, playback]);
}

/** Saves one copy at a time, because the video may have to be downloaded first. */
function useSaveVideo(video: MessageAttachment) {
  const [isSaving, setSaving] = useState(false);
  const saveOnce = async () => {
    if (isSaving) return;
    setSaving(true);
    const uri = await fetchAttachmentFile(video);
    const isSaved = uri !== null && (await saveFileToDeviceGallery(uri, video));
    toast(isSaved ? SAVED_MESSAGE : 'Не удалось сохранить видео');
    setSaving(false);
  };
  return { isSaving, save: () => void saveOnce() };
}

async function share(video: MessageAttachment) {
  const uri = await fetchAttachmentFile(video);
  if (uri) await shareFile(uri, video.name, video.mime);
}

const styles = StyleSheet.create({
  viewer: { ...StyleSheet.absoluteFill, zIndex: 1300, outlineWidth: 0, backgroundColor: '#000000' },
  controls: { position: 'absolute', right: 0, left: 0 },
  top: { top: 0 },
  bottom: { bottom: 0 },
  band: { paddingTop: 10, backgroundColor: 'rgba(0,0,0,0.6)' },
});
