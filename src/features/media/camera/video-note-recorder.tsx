import { useContext, useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { VIDEO_NOTE_MAX_DURATION_SECONDS } from '@/model/contents/attachments';
import { Camera } from '@/platform/camera';
import {
  type CameraHandle,
  type CameraState,
  CLOSED_CAMERA,
  type Lens,
  type RecordedVideo,
} from '@/platform/camera-types';
import { onCallStart } from '@/store/call-store';
import { useCloseOnLeave } from '@/ui/cover';
import { useFreezeLayout } from '@/ui/freeze-layout';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useStableCallback } from '@/ui/use-stable-callback';
import { LockedContext } from '@/ui/window-layers';
import { ProgressRing } from '../progress-ring';
import { CaptureButton, CaptureIcon, RoundButton, VideoRecordingTime } from './camera-controls';
import { alertCameraError, CameraWindow } from './camera-window';
import { useCapture } from './use-capture';
import { createVideoRecording, type VideoRecording } from './video-recording';

const LIMITS = { seconds: VIDEO_NOTE_MAX_DURATION_SECONDS, bytes: 12 * 1024 * 1024 };
/** From this fraction on, the ring warns that the time is running out. */
const WARNING_FRACTION = 0.85;

export interface VideoNoteRecorderProps {
  onRecorded(video: RecordedVideo, durationSeconds: number): void;
  /** Called instead if a call, another page or a disconnected microphone has ended the recording. */
  onInterrupted(video: RecordedVideo, durationSeconds: number): void;
  onCancel(): void;
  /** Starts recording as soon as the camera is ready. */
  autoStart?: boolean;
}

/** Full-window recorder for a short round video. */
export function VideoNoteRecorder({
  onRecorded,
  onInterrupted,
  onCancel,
  autoStart = false,
}: VideoNoteRecorderProps) {
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const window = useWindowDimensions();
  const diameter = Math.min(window.width - 40, window.height * 0.55);

  const isLocked = useContext(LockedContext);
  const camera = useRef<CameraHandle>(null);
  const [cameraState, setCameraState] = useState(CLOSED_CAMERA);
  const [lens, setLens] = useState<Lens>('front');
  const handleInterrupted = useStableCallback(onInterrupted);
  const recording = useCapture(() => createVideoRecording(handleInterrupted));
  const isRecording = useStore(recording.store, (state) => state.isRecording);
  useFreezeLayout(isRecording);
  useCloseOnLeave(!isRecording, onCancel); // a notification opens its chat below this window
  const isReady = cameraState.isReady && cameraState.canUseMicrophone === true && !cameraState.isUnavailable;

  const start = () =>
    void recording.start(async () => camera.current?.startVideo(LIMITS) ?? null, onRecorded);
  const startAutomatically = useEffectEvent(start);
  useEffect(() => {
    if (autoStart && isReady) startAutomatically();
  }, [autoStart, isReady]);

  // Needed even before the camera is ready: otherwise `autoStart` would start a recording during the call, or
  // after unlocking.
  const cancelUnlessRecording = useEffectEvent(() => {
    if (!isRecording) onCancel();
  });
  useEffect(() => onCallStart(() => cancelUnlessRecording()), []);
  useEffect(() => {
    if (isLocked && !isRecording) cancelUnlessRecording();
  }, [isLocked, isRecording]);

  return (
    <CameraWindow
      label="Видеосообщение"
      style={[styles.page, { paddingTop: top + 8, paddingBottom: bottom + 16 }]}
      onLeave={onCancel}
    >
      <View style={styles.header}>
        <RoundButton icon="x" label="Закрыть" onPress={onCancel} />
        {isRecording ? (
          <VideoRecordingTime recording={recording} />
        ) : (
          <Text style={styles.text}>{`До ${LIMITS.seconds} секунд`}</Text>
        )}
        <View style={styles.slot} />
      </View>
      <View style={styles.middle}>
        <View style={{ width: diameter, height: diameter }}>
          <View style={[styles.circle, { borderRadius: diameter / 2 }]}>
            <Camera
              ref={camera}
              style={StyleSheet.absoluteFill}
              lens={lens}
              mode="note"
              isCropped
              onChange={setCameraState}
              onError={alertCameraError}
            />
            {isReady ? null : <CameraPlaceholder camera={cameraState} />}
          </View>
          {isRecording ? <TimeRing recording={recording} size={diameter} /> : null}
        </View>
      </View>
      <View style={styles.controls}>
        <View style={styles.slot}>
          {cameraState.hasOtherLens ? (
            <RoundButton
              icon="refresh-cw"
              label="Сменить камеру"
              disabled={!isReady}
              onPress={() => setLens(lens === 'front' ? 'back' : 'front')}
            />
          ) : null}
        </View>
        <NoteButton
          isRecording={isRecording}
          isReady={isReady}
          onPress={isRecording ? recording.stop : start}
        />
        <View style={styles.slot} />
      </View>
      <Hint isRecording={isRecording} />
    </CameraWindow>
  );
}

/** Covers the camera until it is ready, or explains why it cannot be used. */
function CameraPlaceholder({ camera }: { camera: CameraState }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const deniedDevice = camera.isUnavailable
    ? 'камере'
    : camera.canUseMicrophone === false
      ? 'микрофону'
      : null;
  return (
    <View style={styles.overlay}>
      {deniedDevice ? (
        <Text style={styles.errorText}>{`Нет доступа к ${deniedDevice}`}</Text>
      ) : (
        <ActivityIndicator size="large" color={colors.accent} />
      )}
    </View>
  );
}

function TimeRing({ recording, size }: { recording: VideoRecording; size: number }) {
  const { colors } = useTheme();
  const progress = useStore(recording.store, ({ elapsedMs }) => elapsedMs / 1000 / LIMITS.seconds);
  return (
    <ProgressRing
      size={size}
      strokeWidth={4}
      color={progress > WARNING_FRACTION ? colors.danger : colors.accent}
      trackColor="rgba(255,255,255,0.2)"
      progress={progress}
    />
  );
}

interface NoteButtonProps {
  isRecording: boolean;
  isReady: boolean;
  onPress(): void;
}

function NoteButton(props: NoteButtonProps) {
  const { colors } = useTheme();
  return (
    <CaptureButton
      {...props}
      label={props.isRecording ? 'Отправить' : 'Начать запись'}
      size={76}
      discSize={56}
      color={colors.accent}
      ringColor={props.isRecording ? colors.danger : '#FFFFFF'}
    />
  );
}

function Hint({ isRecording }: { isRecording: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.hint}>
      <Text style={styles.text}>Нажмите</Text>
      <CaptureIcon isRecording={isRecording} discSize={16} squareSize={12} color={colors.accent} />
      <Text style={styles.text}>{isRecording ? 'чтобы отправить' : 'чтобы начать запись'}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, paddingHorizontal: 16, backgroundColor: colors.background },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  slot: { width: 44, height: 44 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  circle: { ...StyleSheet.absoluteFill, overflow: 'hidden', backgroundColor: '#000000' },
  overlay: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 24,
    backgroundColor: 'rgba(0,0,0,0.35)',
  },
  errorText: { color: '#FFFFFF', fontSize: 16, textAlign: 'center' },
  controls: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 32 },
  hint: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 6, paddingTop: 20 },
  text: { color: colors.textSecondary, fontSize: 14 },
}));
