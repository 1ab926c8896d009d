import { useContext, useRef, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import type { ImageFile, PickedMedia } from '@/model/types/media';
import { Camera } from '@/platform/camera';
import {
  type CameraHandle,
  type CameraState,
  CLOSED_CAMERA,
  type Lens,
  type RecordedVideo,
} from '@/platform/camera-types';
import { useCloseOnLeave } from '@/ui/cover';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useUnsavedGuard } from '@/ui/unsaved-guard';
import { LockedContext } from '@/ui/window-layers';
import { CapturedPhotoReview } from '../editor/photo-review';
import { CaptureButton, RoundButton, VideoRecordingTime } from './camera-controls';
import { alertCameraError, CameraWindow } from './camera-window';
import { createPhotoCapture } from './photo-capture';
import { RecentMediaStrip, useRecentMedia } from './recent-media-strip';
import { useCapture } from './use-capture';
import { createVideoRecording } from './video-recording';

export interface CameraCaptureScreenProps {
  onCaptured(media: PickedMedia): void;
  onOpenGallery(): void;
  onSwitchToVideoNote(): void;
  onClose(): void;
}

type Mode = 'video' | 'photo';

/** Full-window camera that takes a photo or a video for a message. */
export function CameraCaptureScreen(props: CameraCaptureScreenProps) {
  const { onCaptured } = props;
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();

  const isLocked = useContext(LockedContext);
  const camera = useRef<CameraHandle>(null);
  const [cameraState, setCameraState] = useState(CLOSED_CAMERA);
  const [mode, setMode] = useState<Mode>('photo');
  const [lens, setLens] = useState<Lens>('back');
  const [isFlashOn, setFlashOn] = useState(false);
  const capture = useCapture(createPhotoCapture);
  const { photo, isTaking } = useStore(capture.store);
  const recording = useCapture(() => createVideoRecording());
  const isRecording = useStore(recording.store, (state) => state.isRecording);
  useUnsavedGuard(isRecording);
  const isBusy = useStore(recording.store, (state) => state.isStarting || state.isRecording);
  useCloseOnLeave(!isBusy && !isTaking && !photo, props.onClose); // a notification opens its chat below this window
  // Waits for the camera, so that the system requests one permission at a time.
  const recentMedia = useRecentMedia(cameraState.isReady || cameraState.isUnavailable);

  const isReady = cameraState.isReady && !cameraState.isUnavailable;
  const handleShutterPress = () => {
    if (mode === 'photo') void capture.takePhoto(() => camera.current!.takePhoto(isFlashOn));
    else if (isRecording) recording.stop();
    else
      void recording.start(
        () => camera.current!.startVideo(),
        (video) => onCaptured(toPickedVideo(video)),
      );
  };
  const attach = (image: ImageFile) => {
    capture.untrack(image.uri);
    const isEdited = image.uri !== photo;
    onCaptured(toPickedPhoto(image, isEdited));
  };

  return (
    <CameraWindow label="Камера" style={styles.screen} onLeave={props.onClose}>
      {isLocked && !isBusy && !isTaking ? null : (
        <Camera
          ref={camera}
          style={StyleSheet.absoluteFill}
          lens={lens}
          mode={mode}
          isPaused={photo !== null}
          isTorchOn={mode === 'video' && isFlashOn}
          onChange={setCameraState}
          onError={alertCameraError}
        />
      )}
      {isReady ? null : <CameraPlaceholder camera={cameraState} />}
      <View style={[styles.top, { paddingTop: top + 8 }]}>
        <RoundButton icon="x" label="Закрыть" onPress={props.onClose} />
        {isRecording ? <VideoRecordingTime recording={recording} /> : null}
        <View style={styles.slot}>
          {cameraState.hasFlash ? (
            <RoundButton
              icon={isFlashOn ? 'zap' : 'zap-off'}
              label={isFlashOn ? 'Выключить вспышку' : 'Включить вспышку'}
              onPress={() => setFlashOn(!isFlashOn)}
            />
          ) : null}
        </View>
      </View>
      <View style={[styles.bottom, { paddingBottom: bottom + 16 }]}>
        {recentMedia.length > 0 && !isBusy ? (
          <RecentMediaStrip items={recentMedia} onPick={onCaptured} />
        ) : null}
        <View style={styles.controls}>
          <View style={styles.slot}>
            {isBusy ? null : <RoundButton icon="image" label="Галерея" onPress={props.onOpenGallery} />}
          </View>
          <Shutter
            mode={mode}
            isRecording={isRecording}
            isReady={isReady || isRecording} // a running recording can always be stopped
            disabled={isTaking}
            onPress={handleShutterPress}
          />
          <View style={styles.slot}>
            {cameraState.hasOtherLens && !isBusy ? (
              <RoundButton
                icon="refresh-cw"
                label="Сменить камеру"
                onPress={() => setLens(lens === 'back' ? 'front' : 'back')}
              />
            ) : null}
          </View>
        </View>
        <View style={styles.modes}>
          {isBusy ? null : (
            <>
              <ModeChip label="Видео" isSelected={mode === 'video'} onPress={() => setMode('video')} />
              <ModeChip label="Фото" isSelected={mode === 'photo'} onPress={() => setMode('photo')} />
              <ModeChip label="Видеозаметка" onPress={props.onSwitchToVideoNote} />
            </>
          )}
        </View>
      </View>
      {photo ? (
        <CapturedPhotoReview
          uri={photo}
          onRetake={capture.dismissPhoto}
          onAttach={attach}
          onClose={capture.dismissPhoto}
        />
      ) : null}
    </CameraWindow>
  );
}

/** Filters and edits turn a photo into a PNG. */
function toPickedPhoto({ uri, width, height }: ImageFile, isEdited: boolean): PickedMedia {
  const [mime, extension] = isEdited ? ['image/png', 'png'] : ['image/jpeg', 'jpg'];
  return { uri, mime, name: `photo-${Date.now()}.${extension}`, kind: 'image', width, height };
}

function toPickedVideo({ uri, mime }: RecordedVideo): PickedMedia {
  return { uri, mime, name: `video-${Date.now()}.${mime.split('/')[1]}`, kind: 'video' };
}

/** Covers the camera until it is ready, or explains why it cannot be used. */
function CameraPlaceholder({ camera }: { camera: CameraState }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.placeholder}>
      {camera.isUnavailable ? (
        <Text style={styles.errorText}>Нет доступа к камере</Text>
      ) : (
        <ActivityIndicator size="large" color={colors.accent} />
      )}
    </View>
  );
}

interface ShutterProps {
  mode: Mode;
  isRecording: boolean;
  isReady: boolean;
  disabled: boolean;
  onPress(): void;
}

function Shutter({ mode, ...props }: ShutterProps) {
  const { colors } = useTheme();
  const videoLabel = props.isRecording ? 'Остановить' : 'Начать запись';
  return (
    <CaptureButton
      {...props}
      label={mode === 'photo' ? 'Сделать фото' : videoLabel}
      size={78}
      ringColor="#FFFFFF"
      discSize={60}
      color={mode === 'photo' ? '#FFFFFF' : colors.danger}
    />
  );
}

function ModeChip({ label, isSelected, onPress }: { label: string; isSelected?: boolean; onPress(): void }) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: isSelected }}
      style={pressFade([styles.chip, isSelected && styles.selectedChip])}
      onPress={onPress}
    >
      <Text style={[styles.chipText, isSelected && styles.selectedChipText]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  screen: { flex: 1, justifyContent: 'space-between', backgroundColor: '#000000' },
  placeholder: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  errorText: { color: '#FFFFFF', fontSize: 16 },
  top: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
  },
  slot: { width: 44, height: 44 },
  bottom: { alignItems: 'center', gap: 18 },
  controls: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 48 },
  // Keeps its height while the chips are hidden, so that the shutter does not move during a tap.
  modes: { flexDirection: 'row', gap: 6, height: 32 },
  chip: {
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: 16,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
  selectedChip: { backgroundColor: '#FFFFFF' },
  chipText: { color: '#FFFFFF', fontSize: 14, fontWeight: '600' },
  selectedChipText: { color: '#000000' },
}));
