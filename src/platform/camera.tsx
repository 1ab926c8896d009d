import { useKeepAwake } from 'expo-keep-awake';
import { useEffect, useImperativeHandle, useRef, useState } from 'react';
import {
  type CameraRef,
  type CameraVideoOutput,
  CommonResolutions,
  type PermissionState,
  useCameraDevice,
  useCameraPermission,
  useMicrophonePermission,
  usePhotoOutput,
  useVideoOutput,
  VisionCamera,
  Camera as VisionCameraView,
} from 'react-native-vision-camera';
import type { CameraProps, RecordedVideo, VideoLimits, VideoRecorder } from './camera-types';

const PHOTO_OPTIONS = { quality: 0.8, containerFormat: 'jpeg' } as const;
const NOTE_SIZE = { width: 640, height: 640 };

/** The live image of a camera. Use `ref` to take photos and videos. */
export function Camera(props: CameraProps) {
  const { ref, style, lens, mode, isCropped = false, isPaused = false, isTorchOn = false } = props;
  const { onChange, onError } = props;
  useKeepAwake('camera', { suppressDeactivateWarnings: true });
  const camera = usePermission(useCameraPermission(), /* isNeeded */ true);
  // One permission request after the other: Android drops the first when a second one arrives.
  const microphone = usePermission(useMicrophonePermission(), mode !== 'photo' && camera.isGranted);
  const hasNoCamera = useHasNoCamera();
  const devices = { back: useCameraDevice('back'), front: useCameraDevice('front') };
  const device = devices[lens] ?? devices.back ?? devices.front;
  const hasOtherLens = Boolean(devices.back && devices.front);
  const hasFlash = device?.hasFlash ?? false;
  const photos = usePhotoOutput(PHOTO_OPTIONS);
  const videos = useVideoOutput({
    targetResolution: mode === 'note' ? NOTE_SIZE : CommonResolutions.FHD_16_9,
    enableAudio: microphone.isGranted,
    enablePersistentRecorder: mode === 'note',
  });

  const view = useRef<CameraRef>(null);
  const [startCount, setStartCount] = useState(0);
  const countStart = () => setStartCount((count) => count + 1);
  // Every start of the camera turns the light off.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const torchMode = isTorchOn ? 'on' : 'off';
    // The camera continues without it.
    if (hasFlash) view.current?.controller?.setTorchMode(torchMode).catch(() => {});
  }, [hasFlash, isTorchOn, startCount]);

  const isOpen = camera.isGranted && (mode !== 'note' || microphone.isGranted);
  const isReady = isOpen && startCount > 0;
  const isUnavailable = camera.isDenied || hasNoCamera;
  const hasUserDecided = microphone.isGranted || microphone.isDenied;
  const canUseMicrophone = hasUserDecided ? microphone.isGranted : null;
  useEffect(
    () => onChange({ isReady, isUnavailable, canUseMicrophone, hasFlash, hasOtherLens }),
    [onChange, isReady, isUnavailable, canUseMicrophone, hasFlash, hasOtherLens],
  );

  useImperativeHandle(
    ref,
    () => ({
      async takePhoto(withFlash) {
        const flashMode = withFlash && hasFlash ? 'on' : 'off';
        const { filePath } = await photos.capturePhotoToFile({ flashMode }, {});
        return `file://${filePath}`;
      },
      startVideo: async (limits) => (canUseMicrophone ? startRecorder(videos, limits) : null),
    }),
    [photos, videos, hasFlash, canUseMicrophone],
  );

  if (!isOpen || !device) return null;
  return (
    <VisionCameraView
      ref={view}
      style={style}
      device={device}
      outputs={[mode === 'photo' ? photos : videos]}
      isActive={!isPaused}
      resizeMode={isCropped ? 'cover' : 'contain'}
      // The faster mode cannot be clipped to a circle.
      implementationMode={isCropped ? 'compatible' : 'performance'}
      onConfigured={countStart}
      onStarted={countStart}
      onError={onError}
    />
  );
}

/** Requests the permission when it is needed. */
function usePermission({ hasPermission, requestPermission }: PermissionState, isNeeded: boolean) {
  const [wasDenied, setDenied] = useState(false);
  useEffect(() => {
    if (!isNeeded || hasPermission) return;
    requestPermission().then(
      (isGranted) => setDenied(!isGranted),
      () => setDenied(true),
    );
  }, [isNeeded, hasPermission, requestPermission]);
  return { isGranted: hasPermission, isDenied: wasDenied && !hasPermission };
}

function useHasNoCamera() {
  const [hasNoCamera, setHasNoCamera] = useState(false);
  useEffect(() => {
    VisionCamera.createDeviceFactory().then(
      ({ cameraDevices }) => setHasNoCamera(cameraDevices.length === 0),
      () => setHasNoCamera(true),
    );
  }, []);
  return hasNoCamera;
}

async function startRecorder(output: CameraVideoOutput, limits?: VideoLimits): Promise<VideoRecorder> {
  const recorder = await output.createRecorder({ maxDuration: limits?.seconds, maxFileSize: limits?.bytes });
  let start: Promise<void> | undefined;
  const video = new Promise<RecordedVideo>((resolve, reject) => {
    const finish = (path: string) => resolve({ uri: `file://${path}`, mime: 'video/mp4' });
    start = recorder.startRecording(finish, reject);
  });
  await start;
  return { video, stop: () => recorder.stopRecording(), cancel: () => recorder.cancelRecording() };
}
